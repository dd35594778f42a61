// Rattles the scaffolds: many bolts come loose, and whatever they held can fall too.
#pragma once

#include "engine/objects/Routine.h"
#include "game/events/WorldEvent.h"

class ScaffoldSync;

class ScaffoldBreakEvent : public WorldEvent {
    COMPONENT(ScaffoldBreakEvent, WorldEvent);

public:
    bool ServerCanRun() const override;

protected:
    void Awake() override;
    std::string BeginAnnouncementId() const override { return "ScaffoldCollapse"; }
    bool RunsInChill() const override { return false; }
    void OnServerBegin() override { StartRoutine(Rattle()); }
    void OnServerEnd() override { StopRoutines(); }

private:
    Routine Rattle();
    void LoosenAll();

    // Set in the scene
    bool loosenAllBolts = false; // a little, beforehand
    float shakeBoltFraction = 0.25f, fullyLooseShare = 0.1f;
    int maxBoltsShaken = 40;
    Vector2 partialLoss{0.3f, 0.8f}; // the share of the others' tightness that is lost, from x to y
    float tail = 1;                  // seconds until it is over
    Ref<ScaffoldSync> scaffoldSync;
};
