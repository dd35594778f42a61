// Looks after the crew's robots, second by second, and notes what should never happen to them.
#pragma once

#include <string>
#include <vector>

class FleetWatch {
public:
    std::vector<std::string> complaints;

    void Look(); // on the host
    std::string Tell() const;

private:
    void Complain(const std::string& robot, const std::string& about);
};
