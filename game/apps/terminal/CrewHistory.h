// All crews that worked at the facility before the previous one, the latest first: the same in every game.
#pragma once

#include <vector>

struct OlderCrew {
    // What is remembered of few of them; keys of texts, or none.
    struct Note {
        const char *status = nullptr, *person = nullptr, *personState = nullptr, *note = nullptr;
    };
    int team, size;
    Note remembered = {};

    static const std::vector<OlderCrew>& All();
};
