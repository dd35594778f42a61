// Leads the crew to whatever a work order has unlocked.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"

#include <string>
#include <vector>

class DailyTaskManager;

class UnlockWaypointAnnouncer : public Component {
    COMPONENT(UnlockWaypointAnnouncer, Component);

public:
    float waypointDelay = 2.5f; // after an order is done
    int maxPerStep = 3;

protected:
    void LateUpdate() override;

private:
    void Bind(DailyTaskManager& manager);
    Routine LeadTo(std::vector<std::string> ids, bool isBreak);

    Ref<DailyTaskManager> _manager;
};
