// Random numbers that a seed makes the same on every machine and build, so that peers can lay out the same
// things from a shared seed, and saves can rely on it.
#pragma once

#include "engine/math/Vector.h"

#include <utility>

class Random {
public:
    explicit Random(uint32_t seed) : _state(seed) {}

    uint32_t Bits() { return uint32_t(Bits64() >> 32); }
    double Next() { return double(Bits64() >> 11) * 0x1p-53; } // 0 <= x < 1
    float Value() { return Float(0, 1); }                      // both ends included
    float Float(float min, float max);                         // both ends included
    int32_t Int(int32_t min, int32_t max);                     // excludes `max`; `min` if nothing is left

    Vector2 OnCircle(); // all with length 1
    Vector2 InCircle();
    Vector3 OnSphere();
    Vector3 InSphere();

private:
    uint64_t Bits64();

    uint64_t _state;
};

// Puts a list into random order. Whatever peers lay out from a shared seed depends on how it does so.
template <class List>
void Shuffle(List& list, Random& random) {
    for (size_t n = list.size(); n > 1; --n) std::swap(list[size_t(random.Int(0, int(n)))], list[n - 1]);
}

// The entry in which a share, from 0 to 1, of all weights ends. Null if no weight is above 0.
template <class Entries, class WeightOf>
auto PickByWeight(Entries& entries, float share, WeightOf weightOf) -> decltype(&*entries.begin()) {
    float total = 0;
    for (auto& entry : entries) total += weightOf(entry) > 0 ? weightOf(entry) : 0;
    float rest = share * total;
    decltype(&*entries.begin()) picked = nullptr;
    for (auto& entry : entries) {
        if (weightOf(entry) <= 0) continue;
        picked = &entry;
        if ((rest -= weightOf(entry)) <= 0) break;
    }
    return picked;
}
