// What the player is doing, as shown in their friends' lists.
#pragma once

#include <string>

namespace GamePresence {

struct Snapshot {
    bool ready = false; // false: there is nothing to show at the moment
    bool inGame = false;
    int day = 0;      // 0: unknown
    std::string time; // "07:30"

    // The other crew members, ready for texts with up to three placeholders for names.
    int crewForm = 0; // how many placeholders are used
    std::string crew[3];
    int players = 0;

    std::string details, state; // two lines in the player's language
};

// The time advances in steps of this many minutes, so that publishers only have to update when something changes.
Snapshot Capture(int clockStepMinutes);
}
