// Makes the announcer say what the script has scheduled for certain times of day.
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

    float _lastMinutes = -1; // the clock's, one frame ago
    int _firedForDay = -1;
    std::vector<std::string> _firedToday; // each is said once a day
};
