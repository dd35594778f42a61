#include "game/creatures/chicken/CoopOven.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Light.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/creatures/chicken/ChickenBox.h"
#include "game/creatures/chicken/CookedChicken.h"
#include "game/daycycle/GameEndController.h"
#include "game/player/items/HeldItemRider.h"

DESCRIBE_ENUM(CoopOven::Presentation, ArmAndPieces, Box)

COMPONENT_CLASS(CoopOven) {
    PRIVATE_FIELDS(door, ovenDoor, dial, liveChicken, chickenNavPoint, ovenLight, ovenOnEffects, shakeObjects,
                   steamSystems, particlesToStop, chickenItem, chickenItemSpawnPoint, chickenBox, rotateCurve,
                   doorSlamSound, rotateSound, rotateLandSound, fireSound, steamSound, chickenScream,
                   powerDownSound, finishDingSound, ovenDoorOpenSound, doorSlamDistance, doorSlamDuration,
                   rotateDuration, lightOnIntensity, flickerAmount, flickerSpeed, fireFadeDuration, dialAxis,
                   dialHotAngle, powerOnDuration, powerOffDuration, ovenOnDuration, shakeAmount, shakeSpeed,
                   steamDelay, chickenSwapDelay, particleStopDelay, ovenDoorOpenAngleX, ovenDoorOpenDuration,
                   presentation, arm, cookedChicken, armMesh, armBlendShapeIndex, picnicTable,
                   chickenPieceRiders, ovenDoorCloseSound, tableRiseSound, armServoSound,
                   ovenDoorCloseDuration, armExtendDuration, armHoldDuration, armRetractDuration,
                   chickenExtendOffset);
    RPC(RpcCook);
}

void CoopOven::Awake() {
    auto check = [&](bool isThere, const char* what) {
        if (!isThere) LogError("CoopOven: '{}' is not assigned.", what);
    };
    check(bool(_door), "_door"), check(bool(_ovenDoor), "_ovenDoor"), check(bool(_ovenLight), "_ovenLight");
    check(bool(_dial), "_dial"), check(bool(_liveChicken), "_liveChicken");
    if (_presentation == Presentation::Box) {
        check(bool(_chickenItem), "_chickenItem"), check(bool(_chickenBox), "_chickenBox");
        check(bool(_chickenItemSpawnPoint), "_chickenItemSpawnPoint");
    } else {
        check(bool(_cookedChicken), "_cookedChicken");
        check(!_chickenPieceRiders.empty(), "_chickenPieceRiders");
    }
    if (_cookedChicken) _cookedChicken->SetActive(false);
    if (_arm) _arm->SetActive(false);
    _front = transform.LocalRotation();
    if (_door) _hatchUp = _door->transform.LocalPosition();
    if (_ovenDoor) _ovenDoorShut = _ovenDoor->transform.LocalRotation();
    if (_dial) _dialCold = _dial->transform.LocalRotation();
    if (_ovenLight) {
        _ovenLight->intensity = 0;
        _ovenLight->SetEnabled(false);
    }
    Random& random = Dice();
    _flickerSeed = random.Float(0, 1000), _shakeSeed = random.Float(0, 1000);
    _shaken.resize(_shakeObjects.size());
    for (const Ref<ParticleSystem>& steam : _steamSystems) {
        _steamRates.push_back(steam ? steam->rate : 0);
        if (steam) steam->rate = 0;
    }
    GameEndController::ServerOnDebugEnd().Add(this, [this](GameEnding ending, bool& isOnItsWay) {
        if (ending != GameEnding::Cooked || !AcceptingChicken()) return;
        ServerCook();
        isOnItsWay = true;
    });
}

const Transform* CoopOven::ChickenNavPoint() const {
    return _chickenNavPoint ? &_chickenNavPoint->transform : nullptr;
}

Vector3 CoopOven::ApproachCentre() const { return transform.Position(); }

// It hops in, and then the chicken shown inside stands in for it.
void CoopOven::ServerReceiveChicken(Chicken& chicken) {
    SERVER_ONLY();
    constexpr float Speed = 4, Height = 0.5f;
    const Transform& inside = _liveChicken ? _liveChicken->transform : transform;
    chicken.ServerLeapTo(inside.Position(), Speed, Height,
                         [this, &chicken] { StartRoutine(ServerCookOnceSeen(&chicken)); });
}

// The other peers see it arrive a little later.
Routine CoopOven::ServerCookOnceSeen(Ref<Chicken> chicken) {
    co_await Seconds{0.25};
    ServerCook();
    if (chicken) Destroy(chicken->gameObject);
}

void CoopOven::ServerCook() {
    SERVER_ONLY();
    if (!AcceptingChicken()) return;
    _cookingForReal = true;
    if (GameEndController* end = GameEndController::Instance()) end->ServerEndingStarted();
    if (_presentation == Presentation::Box) ServerRemovePieces();
    Send<&CoopOven::RpcCook>();
}

// Late joiners find it done.
void CoopOven::OnClientStart() {
    if (IsServer() || !_cookingForReal) return;
    LowerHatch(1);
    TurnRound(1);
    OpenOvenDoor(_presentation == Presentation::Box ? 1 : 0);
    SwapChicken();
}

void CoopOven::LowerHatch(float share) {
    if (_door) _door->transform.SetLocalPosition(_hatchUp - Vector3(0, _doorSlamDistance * share, 0));
}

void CoopOven::TurnRound(float share) {
    transform.SetLocalRotation(_front * Quaternion::AngleAxis(180 * share, Vector3::Up()));
}

void CoopOven::OpenOvenDoor(float share) {
    if (_ovenDoor)
        _ovenDoor->transform.SetLocalRotation(
            _ovenDoorShut * Quaternion::AngleAxis(_ovenDoorOpenAngleX * share, Vector3::Right()));
}

void CoopOven::RpcCook() {
    Trigger();
    MusicDirector::PlayMoment(MusicMoment::CookedEnding);
}

void CoopOven::Trigger() {
    if (!IsRunning()) _sequence = StartRoutine(Sequence());
}

Routine CoopOven::Sequence() {
    if (_liveChicken) _liveChicken->SetActive(true);
    if (_door) {
        StartTween(*_door, _doorSlamDuration, [this](float share) { LowerHatch(share); },
                   {.ease = Ease::InQuad});
        SoundFX::PlayAttached(_doorSlamSound, _door->transform);
        co_await Seconds{_doorSlamDuration};
    }

    StartTween(gameObject, _rotateDuration, [this](float share) { TurnRound(share); },
               {.ease = Ease::InOutQuint, .curve = _rotateCurve});
    SoundFX::PlayAttached(_rotateSound, transform);
    co_await Seconds{_rotateDuration};

    SoundFX::PlayAttached(_rotateLandSound, transform);
    for (const Ref<GameObject>& effect : _ovenOnEffects)
        if (effect) effect->SetActive(true);
    PowerOn();
    SoundFX::PlayAttached(_chickenScream, _liveChicken ? _liveChicken->transform : transform);
    StartRoutine(SwapLater());
    co_await Seconds{_particleStopDelay};
    StopFire();
    co_await Seconds{Max(0, _ovenOnDuration - _particleStopDelay)};
    PowerOff();
    if (_presentation == Presentation::ArmAndPieces && _picnicTable) {
        _picnicTable->SetTrigger("Rise");
        SoundFX::PlayAttached(_tableRiseSound, _picnicTable->transform);
    }
    co_await Seconds{_powerOffDuration};

    SoundFX::PlayAttached(_finishDingSound, transform);
    SwingOvenDoor(0, 1, _ovenDoorOpenDuration, Ease::OutBounce, _ovenDoorOpenSound);
    if (_presentation == Presentation::ArmAndPieces) co_return co_await ServePieces();
    if (IsServer() && _cookingForReal) ServerServe();
    co_await Seconds{_ovenDoorOpenDuration};
}

Routine CoopOven::SwapLater() {
    co_await Seconds{_chickenSwapDelay};
    SwapChicken();
}

// The cooked one is behind the door until the door opens.
void CoopOven::SwapChicken() {
    if (_liveChicken) _liveChicken->SetActive(false);
    if (_presentation == Presentation::ArmAndPieces) {
        if (_cookedChicken) _cookedChicken->SetActive(true);
        return;
    }
    if (!IsServer() || !_cookingForReal || _spawnedChicken || !_chickenItem || !_chickenItemSpawnPoint)
        return;
    const Transform& place = _chickenItemSpawnPoint->transform;
    GameObject& item = Instantiate(*_chickenItem, place.Position(), place.Rotation());
    _spawnedChicken = item.Get<CookedChicken>();
    if (_spawnedChicken) _spawnedChicken->PickupLocked = true;
    NetworkServer::Spawn(item);
}

void CoopOven::ServerServe() {
    if (_spawnedChicken) _spawnedChicken->PickupLocked = false;
    if (_chickenBox) _chickenBox->ServerArm();
}

void CoopOven::SwingOvenDoor(float from, float to, float seconds, Ease ease, const Sound& sound) {
    if (!_ovenDoor) return;
    StartTween(*_ovenDoor, from, to, seconds, [this](float share) { OpenOvenDoor(share); }, {.ease = ease});
    SoundFX::PlayAttached(sound, _ovenDoor->transform);
}

// Pieces

Routine CoopOven::ServePieces() {
    if (_arm) _arm->SetActive(true);
    MoveArm(0, 100, _armExtendDuration);
    if (_cookedChicken) {
        Transform& chicken = _cookedChicken->transform;
        Vector3 inside = chicken.LocalPosition();
        StartTween(*_cookedChicken, inside, inside + _chickenExtendOffset, _armExtendDuration,
                   [&chicken](Vector3 place) { chicken.SetLocalPosition(place); }, {.ease = Ease::InOutQuad});
    }
    co_await Seconds{Max(_ovenDoorOpenDuration, _armExtendDuration)};
    if (IsServer()) ServerReleasePieces();
    co_await Seconds{_armHoldDuration};
    MoveArm(100, 0, _armRetractDuration);
    co_await Seconds{_armRetractDuration};
    SwingOvenDoor(1, 0, _ovenDoorCloseDuration, Ease::InQuad, _ovenDoorCloseSound);
    co_await Seconds{_ovenDoorCloseDuration};
}

// Either this is the end, or the end comes when all of them are eaten.
void CoopOven::ServerReleasePieces() {
    for (const Ref<HeldItemRider>& piece : _chickenPieceRiders)
        if (piece) piece->Release();
    GameEndController* end = GameEndController::Instance();
    if (_cookingForReal && end && !end->EndOnLastPieceEaten()) end->ServerEndGame(GameEnding::Cooked);
}

void CoopOven::ServerRemovePieces() {
    for (const Ref<HeldItemRider>& piece : _chickenPieceRiders)
        if (piece) Destroy(piece->gameObject);
    if (const GameEndController* end = GameEndController::Instance(); end && end->EndOnLastPieceEaten())
        LogError(
            "CoopOven: Box presentation serves no pieces but GameEndController's endOnLastPieceEaten is on");
}

void CoopOven::MoveArm(float from, float to, float seconds) {
    if (!_armMesh) return;
    StartTween(_armMesh->gameObject, from, to, seconds,
               [this](float weight) { _armMesh->SetShape(_armBlendShapeIndex, weight); },
               {.ease = Ease::InOutQuad});
    SoundFX::PlayAttached(_armServoSound, _armMesh->transform);
}

// Power, fire and steam

void CoopOven::Ramp(Level& level, float target, float seconds, float delay, std::function<void()> done) {
    level.ramp.Cancel();
    level.ramp = StartTween(gameObject, level.now, target, seconds, [&level](float now) { level.now = now; },
                            {.ease = Ease::InOutQuad, .delay = delay, .done = std::move(done)});
}

void CoopOven::PowerOn() {
    if (_ovenLight) _ovenLight->SetEnabled(true);
    for (const Ref<ParticleSystem>& steam : _steamSystems)
        if (steam) steam->Play();
    Ramp(_power, 1, _powerOnDuration);
    Ramp(_fire, 1, _powerOnDuration);
    Ramp(_steam, 1, _powerOnDuration, _steamDelay);
    SoundFX::PlayAttached(_fireSound, transform);
    SoundFX::PlayAttached(_steamSound, transform, 1, 1, _steamDelay);
}

void CoopOven::StopFire() {
    for (const Ref<ParticleSystem>& fire : _particlesToStop)
        if (fire) fire->Stop(true);
    Ramp(_fire, 0, _fireFadeDuration, 0, [light = _ovenLight] {
        if (light) light->SetEnabled(false);
    });
}

void CoopOven::PowerOff() {
    Ramp(_power, 0, _powerOffDuration);
    Ramp(_steam, 0, _powerOffDuration, _steamDelay);
    SoundFX::PlayAttached(_powerDownSound, transform);
}

void CoopOven::Update() {
    if (!IsRunning() && _power.now == 0 && _fire.now == 0 && _steam.now == 0) return;
    float time = float(Time::Now());
    if (_ovenLight && _ovenLight->IsEnabled()) {
        float flicker =
            Lerp(1 - _flickerAmount, 1, Clamp01(GradientNoise(time * _flickerSpeed, _flickerSeed)));
        _ovenLight->intensity = flicker * _fire.now * _lightOnIntensity;
    }
    if (_dial)
        _dial->transform.SetLocalRotation(
            _dialCold * Quaternion::AngleAxis(_dialHotAngle * _power.now, _dialAxis.Normalized()));
    for (size_t i = 0; i < _steamSystems.size(); ++i)
        if (_steamSystems[i]) _steamSystems[i]->rate = _steamRates[i] * _steam.now;
    Shake();
}

// Around each object's current place, as the hatch has come down by now
void CoopOven::Shake() {
    float time = float(Time::Now()) * _shakeSpeed;
    for (size_t i = 0; i < _shakeObjects.size(); ++i) {
        if (!_shakeObjects[i]) continue;
        float seed = 17.31f * float(i) + _shakeSeed;
        auto off = [&](float more) { return GradientNoise(time, seed + more) - 0.5f; };
        Vector3 now = Vector3(off(0), off(53.7f), off(101.3f)) * (2 * _power.now * _shakeAmount);
        Transform& part = _shakeObjects[i]->transform;
        part.SetLocalPosition(part.LocalPosition() - std::exchange(_shaken[i], now) + now);
    }
}
