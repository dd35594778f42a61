// Makes the announcer break long silences during work with something that nobody needed to know.
#pragma once

#include "engine/objects/Component.h"

struct PAAnnouncementDef;

class PAIdleChatter : public Component {
    COMPONENT(PAIdleChatter, Component);

public:
    float minGapSeconds = 75, maxGapSeconds = 180; // of silence
    float quietAfterAnnouncement = 25;
    float quietBeforeBoundary = 30; // real seconds before a break, its end, or bedtime
    int maxTimesEachLine = 2;       // per world

protected:
    void Update() override;

private:
    const PAAnnouncementDef* Pick() const;

    double _nextAt = 0;
};
