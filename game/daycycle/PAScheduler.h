// Has the announcer say, at certain times of the day, what the script says is due then.
#pragma once

#include "engine/objects/Component.h"

#include <string>
#include <vector>

struct PAAnnouncementDef;

class PAScheduler : public Component {
    COMPONENT(PAScheduler, Component);

protected:
    void Update() override;

private:
    bool HasFired(const PAAnnouncementDef& announcement) const;

    float _lastMinutes = -1; // of the clock, a frame ago
    int _firedForDay = -1;
    std::vector<std::string> _firedToday; // each comes once a day
};
