// A player with an id that is the same in every run, even after coming back:
//
//     Colleague::nextId = Colleague::IdOf(2);
//     crew.Join();
#pragma once

#include "game/player/testing/PlayerCrew.h"

struct Colleague : PlayingMember {
    using PlayingMember::PlayingMember;

    static inline uint64_t nextId = 0;
    // As large as real players' ids, so that storing them in a type that is too small fails here
    static uint64_t IdOf(int number) { return 1ull << 63 | uint64_t(number) * 0x9E3779B97F4A7C15; }

    void MakeManager() override {
        BeKnownAs(nextId);
        PlayingMember::MakeManager();
    }
};
