// For components that others look through often: a list of all on this peer, in the order in which they came. They put
// themselves into `*s_all`, when they wake or are enabled, and take themselves out again.
//
//     class GolfCart : public NetworkComponent, public Listed<GolfCart> {
//     for (GolfCart* cart : GolfCart::All())
#pragma once

#include "engine/objects/Peer.h"

template <class T>
class Listed {
public:
    static const std::vector<T*>& All() { return *s_all; }

protected:
    static inline PeerLocal<std::vector<T*>> s_all;
};
