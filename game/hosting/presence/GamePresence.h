// What the player is doing, for friends who look at their list.
#pragma once

#include <string>

namespace GamePresence {

struct Snapshot {
    bool ready = false; // else there is nothing to tell at the moment
    bool inGame = false;
    int day = 0;      // 0: unknown
    std::string time; // "07:30"

    // The others in the crew, as texts with up to three places for names take them.
    int crewForm = 0; // places that are taken
    std::string crew[3];
    int players = 0;

    std::string details, state; // two lines in the player's language
};

// The time goes in steps of so many minutes: whoever publishes it does so only when something changes.
Snapshot Capture(int clockStepMinutes);
}
