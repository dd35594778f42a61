// Things that are dealt from the end of a list, all of them before any comes again.
#pragma once

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"

#include <utility>
#include <vector>

// Whatever was dealt last doesn't come next, unless it is also at the other end.
template <class T>
void ShuffleBag(std::vector<T>& bag, const T& lastDealt) {
    Shuffle(bag, Dice());
    if (bag.size() > 1 && bag.back() == lastDealt) std::swap(bag.front(), bag.back());
}
