#include "game/creatures/chicken/CoopOven.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Light.h"
#include "game/audio/music/MusicDirector.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/creatures/chicken/ChickenBox.h"
#include "game/creatures/chicken/CookedChicken.h"
#include "game/daycycle/GameEndController.h"

COMPONENT_CLASS(CoopOven) {
    PRIVATE_FIELDS(door, ovenDoor, dial, liveChicken, chickenNavPoint, ovenLight, ovenOnEffects, shakeObjects,
                   steamSystems, particlesToStop, chickenItem, chickenItemSpawnPoint, chickenBox, rotateCurve,
                   doorSlamSound, rotateSound, rotateLandSound, fireSound, steamSound, chickenScream,
                   powerDownSound, finishDingSound, ovenDoorOpenSound, doorSlamDistance, doorSlamDuration,
                   rotateDuration, lightOnIntensity, flickerAmount, flickerSpeed, fireFadeDuration, dialAxis,
                   dialHotAngle, powerOnDuration, powerOffDuration, ovenOnDuration, shakeAmount, shakeSpeed,
                   steamDelay, chickenSwapDelay, particleStopDelay, ovenDoorOpenAngleX, ovenDoorOpenDuration);
    RPC(RpcCook);
}

void CoopOven::Awake() {
    auto check = [&](bool isThere, const char* what) {
        if (!isThere) LogError("CoopOven: '{}' is not assigned.", what);
    };
    check(bool(_door), "_door"), check(bool(_ovenDoor), "_ovenDoor"), check(bool(_ovenLight), "_ovenLight");
    check(bool(_dial), "_dial"), check(bool(_liveChicken), "_liveChicken"),
        check(bool(_chickenItem), "_chickenItem");
    check(bool(_chickenItemSpawnPoint), "_chickenItemSpawnPoint"), check(bool(_chickenBox), "_chickenBox");
    if (_dial) _dialCold = _dial->transform.LocalRotation();
    if (_ovenLight) {
        _ovenLight->intensity = 0;
        _ovenLight->SetEnabled(false);
    }
    Random& random = Peer::Current().GetRandom();
    _flickerSeed = random.Float(0, 1000), _shakeSeed = random.Float(0, 1000);
    for (const Ref<GameObject>& each : _shakeObjects)
        _shakeRest.push_back(each ? each->transform.LocalPosition() : Vector3());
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

// The chicken that is seen inside stands for it from now on.
void CoopOven::ServerReceiveChicken(Chicken& chicken) {
    SERVER_ONLY();
    ServerCook();
    Destroy(chicken.gameObject);
}

void CoopOven::ServerCook() {
    SERVER_ONLY();
    if (!AcceptingChicken()) return;
    _cookingForReal = true;
    if (GameEndController* end = GameEndController::Instance()) end->ServerEndingStarted();
    Send<&CoopOven::RpcCook>();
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
        Transform& hatch = _door->transform;
        Vector3 open = hatch.LocalPosition();
        StartTween(*_door, open, open - Vector3(0, _doorSlamDistance, 0), _doorSlamDuration,
                   [&hatch](Vector3 place) { hatch.SetLocalPosition(place); }, {.ease = Ease::InQuad});
        SoundFX::PlayAttached(_doorSlamSound, hatch);
        co_await Seconds{_doorSlamDuration};
    }

    Quaternion front = transform.LocalRotation();
    StartTween(gameObject, 0.0f, 180.0f, _rotateDuration,
               [this, front](float turn) {
                   transform.SetLocalRotation(front * Quaternion::AngleAxis(turn, Vector3::Up()));
               },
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
    co_await Seconds{_powerOffDuration};

    SoundFX::PlayAttached(_finishDingSound, transform);
    OpenOvenDoor();
    if (IsServer() && _cookingForReal) ServerServe();
    co_await Seconds{_ovenDoorOpenDuration};
}

Routine CoopOven::SwapLater() {
    co_await Seconds{_chickenSwapDelay};
    SwapChicken();
}

// The cooked one lies behind the door until that opens.
void CoopOven::SwapChicken() {
    if (_liveChicken) _liveChicken->SetActive(false);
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

void CoopOven::OpenOvenDoor() {
    if (!_ovenDoor) return;
    Transform& door = _ovenDoor->transform;
    Quaternion shut = door.LocalRotation();
    StartTween(*_ovenDoor, 0.0f, _ovenDoorOpenAngleX, _ovenDoorOpenDuration,
               [&door, shut](float angle) {
                   door.SetLocalRotation(shut * Quaternion::AngleAxis(angle, Vector3::Right()));
               },
               {.ease = Ease::OutBounce});
    SoundFX::PlayAttached(_ovenDoorOpenSound, door);
}

// ---- Power, fire and steam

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

void CoopOven::Shake() const {
    float time = float(Time::Now()) * _shakeSpeed;
    for (size_t i = 0; i < _shakeObjects.size(); ++i) {
        if (!_shakeObjects[i]) continue;
        float seed = 17.31f * float(i) + _shakeSeed;
        auto off = [&](float more) { return GradientNoise(time, seed + more) - 0.5f; };
        _shakeObjects[i]->transform.SetLocalPosition(
            _shakeRest[i] + Vector3(off(0), off(53.7f), off(101.3f)) * (2 * _power.now * _shakeAmount));
    }
}
