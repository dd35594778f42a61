// Leads the crew to what its work order needs, and to what an order has opened.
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
    void OnDisable() override { ClearStart(); }

private:
    void Bind(DailyTaskManager& manager);
    void Refresh();
    void ClearStart();
    Routine LeadTo(std::vector<std::string> ids);
    std::vector<std::string> Raise(const std::vector<std::string>& ids) const; // gives those that exist

    Ref<DailyTaskManager> _manager;
    int _step = -1, _progress = 0;
    std::vector<std::string> _startIds; // of the present order
};
