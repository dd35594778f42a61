// The gate at the end of the lab. A chicken put down in front of it charges, leaps, blows it open, and is gone. The
// server directs the scene; late joiners find the gate broken.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/creatures/chicken/ChickenDestination.h"

class CinematicSequence;
class Light;

class ExitDoor : public NetworkComponent, public IChickenDestination {
    COMPONENT(ExitDoor, NetworkComponent);

public:
    const Transform* ChickenNavPoint() const override;
    Vector3 ApproachCentre() const override;
    bool AcceptingChicken() const override;
    void ServerReceiveChicken(Chicken& chicken) override;
    void ServerDebugRun(); // without a chicken

protected:
    void Awake() override;
    void OnClientStart() override;

private:
    Routine ServerSequence(Ref<Chicken> chicken);
    void ServerClearStage() const;
    Routine ServerBreakThrough(Ref<Chicken> chicken);
    Routine ServerRunChicken(Ref<Chicken> chicken, Vector3 target, float speed, bool charge);
    void ServerBlow(const Ref<Chicken>& chicken);
    Routine AnnounceEscape();
    void RpcPlayCutscene();
    void RpcExplode(Ref<Chicken> chicken);
    void RpcPlayEnding();
    Routine BlowWhenReached(Ref<Chicken> chicken);
    void Blow();
    void ShowBroken();

    // Set in the scene
    Ref<GameObject> gate, shatteredGate, explosion;
    Ref<Light> impactFlash, glowLight;
    Sound shatterSound, endingSound;
    float impactFlashDuration = 0.4f, glowFadeDuration = 2;
    float shakeMagnitude = 4, shakeRoughness = 9, shakeFadeOut = 1.2f;
    Ref<GameObject> chickenStandPoint, chickenHitPoint, chickenExitPoint;
    float chickenRunSpeed = 3, chargeSpeed = 7;
    float takeoffDistance = 0.8f, leapDistance = 2,
          leapHeight = 0.5f; // above the hit point, for the whole leap
    Ref<CinematicSequence> cutscene;
    float stageRadius = 4.5f;                // around the stand point: anyone there would hide the gate
    std::vector<Ref<GameObject>> crewPlaces; // behind the camera, where they watch from
    float pauseBeforeCharge = 0.75f;
    std::string escapedAnnouncement = "SpecimenEscaped";
    float announcementDelay = 4;

    Sync<bool> _open{this};
    bool _taken = false; // on the server: it takes no second one
    float _fullGlow = 0, _flashPeak = 0;
};
