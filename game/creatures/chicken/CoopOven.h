// A hen house of iron. A chicken that walks in is cooked in front of everybody. The result is packed into the chicken
// box, or an arm serves it in pieces. The server starts it, then each peer plays it by itself.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Quaternion.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"
#include "game/creatures/chicken/ChickenDestination.h"

class Animator;
class ChickenBox;
class CookedChicken;
class HeldItemRider;
class Light;
class ParticleSystem;
class SkinnedMeshRenderer;

class CoopOven : public NetworkComponent, public IChickenDestination {
    COMPONENT(CoopOven, NetworkComponent);

public:
    enum class Presentation : int32_t { ArmAndPieces, Box };

    const Transform* ChickenNavPoint() const override;
    Vector3 ApproachCentre() const override;
    bool AcceptingChicken() const override { return !IsRunning() && !_cookingForReal; }
    void ServerReceiveChicken(Chicken& chicken) override;

    bool IsRunning() const { return _sequence.IsRunning(); }
    void ServerCook(); // once
    void Trigger();    // on this peer

protected:
    void Awake() override;
    void OnClientStart() override;
    void Update() override;

private:
    // Something that fades in and out, from 0 to 1
    struct Level {
        float now = 0;
        Tween ramp;
    };
    void Ramp(Level& level, float target, float seconds, float delay = 0, std::function<void()> done = {});

    Routine ServerCookOnceSeen(Ref<Chicken> chicken);
    void RpcCook();
    Routine Sequence();
    Routine SwapLater();
    void PowerOn();
    void StopFire();
    void PowerOff();
    void SwapChicken();
    // `share`: how far, from 0 to 1
    void LowerHatch(float share);
    void TurnRound(float share);
    void OpenOvenDoor(float share);
    void SwingOvenDoor(float from, float to, float seconds, Ease ease, const Sound& sound);
    void ServerServe();
    Routine ServePieces();
    void ServerReleasePieces();
    void ServerRemovePieces();
    void MoveArm(float from, float to, float seconds);
    void Shake();

    // Set in the scene
    Presentation _presentation = Presentation::Box;
    Ref<GameObject> _door, _ovenDoor, _dial, _liveChicken,
        _chickenNavPoint; // the hatch slams; the door opens
    Ref<Light> _ovenLight;
    std::vector<Ref<GameObject>> _ovenOnEffects, _shakeObjects;
    std::vector<Ref<ParticleSystem>> _steamSystems, _particlesToStop;
    Ref<GameObject> _chickenItem, _chickenItemSpawnPoint; // the first is a template
    Ref<ChickenBox> _chickenBox;
    Ref<GameObject> _arm, _cookedChicken; // to serve pieces, which ride on the latter
    Ref<SkinnedMeshRenderer> _armMesh;
    int _armBlendShapeIndex = 0; // stretches it
    Ref<Animator> _picnicTable;
    std::vector<Ref<HeldItemRider>> _chickenPieceRiders;
    Curve _rotateCurve; // without keys, with a smooth start and end
    Sound _doorSlamSound, _rotateSound, _rotateLandSound, _fireSound, _steamSound, _chickenScream,
        _powerDownSound, _finishDingSound, _ovenDoorOpenSound, _ovenDoorCloseSound, _tableRiseSound,
        _armServoSound;

    float _doorSlamDistance = 2, _doorSlamDuration = 0.25f, _rotateDuration = 2;
    float _lightOnIntensity = 4, _flickerAmount = 0.2f, _flickerSpeed = 9, _fireFadeDuration = 1.5f;
    Vector3 _dialAxis{0, 0, 1};
    float _dialHotAngle = 90;
    float _powerOnDuration = 1.5f, _powerOffDuration = 2.5f, _ovenOnDuration = 6;
    float _shakeAmount = 0.02f, _shakeSpeed = 25;
    float _steamDelay = 1, _chickenSwapDelay = 2,
          _particleStopDelay = 3; // from the moment the power is on
    float _ovenDoorOpenAngleX = -130, _ovenDoorOpenDuration = 1.5f, _ovenDoorCloseDuration = 1;
    float _armExtendDuration = 1, _armHoldDuration = 0.5f, _armRetractDuration = 1;
    Vector3 _chickenExtendOffset{0, 0, 0.5f};

    RoutineHandle _sequence;
    Sync<bool> _cookingForReal{this}; // for good
    Ref<CookedChicken> _spawnedChicken;
    Level _power, _fire, _steam;
    Vector3 _hatchUp;
    Quaternion _front, _ovenDoorShut, _dialCold;
    float _flickerSeed = 0, _shakeSeed = 0;
    std::vector<Vector3> _shaken; // how far each one is shaken right now
    std::vector<float> _steamRates;
};
ENUM(CoopOven::Presentation);
