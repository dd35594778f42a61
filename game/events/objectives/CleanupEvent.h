// An inspection: too many tools are lying around, and some of them have to go into the shredder.
#pragma once

#include "game/events/objectives/GoalEvent.h"

class HeldItem;

class CleanupEvent : public GoalEvent {
    COMPONENT(CleanupEvent, GoalEvent);

public:
    CleanupEvent();
    bool ServerCanRun() const override;

protected:
    void Awake() override;
    void OnServerBegin() override;
    void ServerTick() override;

private:
    static int CountTools(); // the ones that still work
    void CountShredded(const HeldItem& item);
    void ServerPass();
    void ServerFail();

    int toolThreshold = 12;
    Vector2Int shredCountRange{3, 6};
    std::string passAnnouncement = "CleanupPass", failAnnouncement = "CleanupFail";
};
