// The crate that takes the cooked chicken away. When the oven opens, it rides in under its spotlight. Once somebody
// packs the chicken or drops it in, the chicken flies into place, the lid closes, and the story leaves with the crate.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Ease.h"
#include "engine/math/Quaternion.h"
#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/player/Interactable.h"

class Animator;
class CookedChicken;
class Light;
class ParticleSystem;
class WaypointTarget;

class ChickenBox : public NetworkComponent {
    COMPONENT(ChickenBox, NetworkComponent);

public:
    enum class State : uint8_t { Dormant, Arriving, Ready, Packing, Packed };

    bool IsReady() const { return _state == State::Ready; }
    void ServerArm(); // once
    void RequestPack(PlayerItemHolder& holder);

protected:
    void Awake() override;
    void OnClientStart() override { ShowState(); }
    void Update() override;
    void OnDisable() override { _roll.Stop(_rollFadeOut); }

private:
    Routine Arrive();
    void CmdPack(Connection& sender, Ref<CookedChicken> chicken);
    void ServerPack(CookedChicken& chicken);
    Routine Pack(Ref<CookedChicken> chicken, float flightDuration);
    void PublishRest(const CookedChicken& chicken);

    void ShowState();
    void Show(bool rideIn);
    void Ride(Vector3 to, float seconds, const Curve& curve, Ease ease);
    Routine CloseAndLeave();

    // Set in the scene
    Ref<Light> _spotlight;
    Ref<WaypointTarget> _waypoint;
    Ref<GameObject> _packPoint, _boxedChicken, _peanuts, _movingBox, _arriveFrom, _conveyorEnd;
    Ref<ParticleSystem> _packParticles;
    Ref<Animator> _lidAnimator;
    Curve _arriveCurve, _travelCurve; // without keys, with a smooth start and end
    Sound _spotlightSound, _packSound, _lidCloseSound, _rollLoop;
    float _readyDelay = 1, _spotlightFadeIn = 0;
    std::string _readyAnnouncement = "ChickenToBox", _lidCloseTrigger = "Close";
    float _packSpeed = 4, _packArc = 0.5f, _packEndScale = 0.5f;
    float _peanutsRise = 0.25f, _peanutsRiseDuration = 0.8f;
    float _lidCloseDelay = 0.5f, _lidCloseDuration = 1;
    float _arriveDuration = 2.5f, _departDelay = 0.5f, _travelDuration = 4, _endAfterDepartSeconds = 2;
    float _rollFadeOut = 0.3f;

    // The chicken's final pose in the crate, where a static copy replaces it
    Sync<Vector3> _boxedPos{this};
    Sync<Quaternion> _boxedRot{this};
    Sync<Vector3> _boxedScale{this, Vector3::One()};
    Sync<State> _state{this, &ChickenBox::ShowState};

    Vector3 _restPos; // the crate's
    float _spotlightIntensity = 0;
    bool _shown = false;
    SoundHandle _roll;
};

// Where players pack it
class ChickenBoxInteractable : public Interactable {
    COMPONENT(ChickenBoxInteractable, Interactable);

public:
    std::string PromptKey() const override { return "Prompt_Pack"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    void Interact(PlayerItemHolder& holder) override { box->RequestPack(holder); }

protected:
    void Awake() override;

private:
    Ref<ChickenBox> box;
};
