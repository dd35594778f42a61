// Watches the crew's robots, second by second, and notes what should never happen to them
#pragma once

#include "engine/base/Log.h"

#include <map>
#include <string>
#include <vector>

class FleetWatch {
public:
    std::vector<std::string> complaints;

    void Look(); // on the host
    std::string Tell() const;

private:
    void Complain(const std::string& robot, const std::string& about);
    void Hear(std::string_view line); // a line of the log

    std::map<std::string, int> _looksInWall;
    LogWatcher _log{[this](LogLevel, std::string_view line, std::string_view) { Hear(line); }};
};
