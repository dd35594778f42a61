// A party in the quarters: pizza, hats, and a surprise that bursts
#pragma once

#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/events/WorldEvent.h"
#include "game/events/treats/Leftovers.h"

class EggClawIntro;
class HatItem;
class ParticleSystem;
class PizzaSlice;

class PizzaPartyEvent : public WorldEvent {
    COMPONENT(PizzaPartyEvent, WorldEvent);

public:
    struct PizzaPlace {
        Ref<GameObject> point;
        int variant = 0;
        RECORD(PizzaPlace);
    };

    bool ServerCanRun() const override; // somebody must be there

protected:
    void Awake() override;
    std::string BeginAnnouncementId() const override { return beginAnnouncement; }
    float LeadInSeconds() const override { return 0; }
    bool ReadsAsHazard() const override { return false; }
    void OnServerDayStart() override;
    void OnServerBegin() override;
    void OnServerEnd() override;
    void OnEventStarted() override { Dress(true); }
    void OnEventStopped() override;
    void OnEventMessage(WireReader& reader) override;
    void ServerReplayLeftoversTo(Connection& client) override;

private:
    int PutOutPizza();
    int PutOutHats(int count);
    void TearDown(const char* reason);
    void ClearProps(const char* reason);
    Routine PlayEffects();
    void Dress(bool on);

    // Set in the scene
    Ref<PizzaSlice> slicePrefab;
    std::vector<PizzaPlace> pizzaPoints;
    Ref<HatItem> hatPrefab;
    std::vector<Ref<GameObject>> hatPoints; // one for each player
    Ref<EggClawIntro> claw;
    std::vector<Ref<ParticleSystem>> partyParticles;
    float particleDelay = 7;
    Sound particleSound;
    Ref<GameObject> soundOrigin;
    std::vector<Ref<GameObject>> dressing; // each peer has its own
    std::string beginAnnouncement = "PizzaPartyBegin";

    Leftovers _props;              // on the server
    bool _teardownPending = false; // until nightfall
    RoutineHandle _effects;
};
