// All crews that worked at the facility before the previous one, the latest first. They are the same in every game.
#pragma once

#include <vector>

struct OlderCrew {
    // What is remembered about a few of them; keys of texts, or null.
    struct Note {
        const char *status = nullptr, *person = nullptr, *personState = nullptr, *note = nullptr;
    };
    int team, size;
    Note remembered = {};

    static const std::vector<OlderCrew>& All();
};
