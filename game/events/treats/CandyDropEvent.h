// Treats rain down while the egg is a pumpkin, and the crew is supposed to shred them all.
#pragma once

#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/events/objectives/GoalEvent.h"
#include "game/events/treats/Leftovers.h"
#include "game/session/Season.h"

class CandySpawnRing;
class EggSkinEvent;
class HeldItem;
class ParticleSystem;

class CandyDropEvent : public GoalEvent {
    COMPONENT(CandyDropEvent, GoalEvent);

public:
    CandyDropEvent() : GoalEvent("CandyDrop") {
        depotGarageId = "depo";
        bonusCentsPerPlayer = 5000;
    }
    bool ServerCanRun() const override;

protected:
    void Awake() override;
    bool ServerRidesAlongToday() const override;
    void OnServerDayStart() override;
    void OnServerBegin() override;
    void ServerTick() override;
    void OnServerEnd() override;
    void OnEventStopped() override;
    void OnOtherMessage(uint8_t message, WireReader& reader) override;
    void ServerReplayTo(Connection& client) override;

private:
    int CountForCrew() const;
    Routine Drop(int count);
    void SpawnTreat();
    void CountShredded(const HeldItem& item);
    void Finish(EventObjectiveVerdict verdict);
    void ClearTreats(const char* reason);

    // Set in the scene
    Ref<EggSkinEvent> pumpkinDay;
    Holiday season = Holiday::Halloween;
    Ref<CandySpawnRing> spawnRing;
    std::vector<Ref<GameObject>> treats;
    std::vector<int> countByCrew{10, 15, 20, 25}; // for one player, two, and so on
    float dropSeconds = 15, maxSpin = 6;
    std::string passAnnouncement, failAnnouncement;
    Sound rainSound;
    std::vector<Ref<ParticleSystem>> rainParticles;

    // On the server
    Leftovers _live;
    int _dropTotal = 0, _lost = 0;
    bool _removalPending = false; // until nightfall
    RoutineHandle _drop;
};
