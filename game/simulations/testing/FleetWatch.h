// Looks after the crew's robots, second by second, and notes what should never happen to them.
#pragma once

#include "engine/math/Vector.h"

#include <map>
#include <string>
#include <vector>

class FleetBot;

class FleetWatch {
public:
    std::vector<std::string> complaints;

    void Look(); // on the host
    std::string Tell() const;

private:
    void Complain(const std::string& robot, const std::string& about);
    void NoteJump(const FleetBot& robot);

    struct Seen {
        Vector3 place;
        double time = 0;
    };
    std::map<std::string, Seen> _seen; // the last time
    std::map<std::string, int> _looksInWall;
};
