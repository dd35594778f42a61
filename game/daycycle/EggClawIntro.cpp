#include "game/daycycle/EggClawIntro.h"

#include "engine/base/Log.h"
#include "engine/math/Ease.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/day/GamePause.h"
#include "game/daycycle/BreakManager.h"

COMPONENT_CLASS(EggClawIntro) {
    PRIVATE_FIELDS(eggRoot, clawRig, swingPivot, hatCargo, fingers, descendSound, openSound, landSound,
                   retractSound);
}

namespace {
PeerLocal<Event<>> s_landed;

// Metres above the egg's place
constexpr float StartHeight = 68, ReleaseHeight = 0.6f, ParkHeight = 94;
constexpr float HatHeight = 3.2f; // the claw holds it by its tip

// Seconds from the beginning. Players who walk straight in see all of it.
constexpr float Descent = 10, Release = Descent + 16, Drop = Release + 0.05f, Touchdown = Drop + 0.35f,
                Retreat = Touchdown + 2.5f, End = Retreat + 12;

// How much of the time between two moments has passed
float Between(float from, float to, float time) { return Clamp01((time - from) / (to - from)); }
float SwingAfter(float seconds) { return 4.5f * Exp(-0.16f * seconds) * Sin(2 * Pi * 0.22f * seconds); }
// Relieved of its load, the claw jumps up once.
float Recoil(float share) { return ReleaseHeight * Exp(-2.5f * share) * Sin(Pi * share); }
}

Event<>& EggClawIntro::Landed() { return *s_landed; }
float EggClawIntro::SecondsUntilTouchdown() { return *s_instance ? Touchdown : 0; }
bool EggClawIntro::IsPlaying() {
    return *s_instance && (*s_instance)->_time >= 0 && (*s_instance)->_hatLanding == 0;
}

void EggClawIntro::Awake() {
    *s_instance = this;
    _eggRestY = _eggRoot->transform.Position().y;
    _clawRestY = _clawRig->transform.Position().y;
    _clawRig->SetActive(false);
    if (_hatCargo) _hatRestY = _hatCargo->transform.Position().y;
}

void EggClawIntro::PlayHatDelivery() {
    if (!_hatCargo) return LogError("[EggClawIntro] PlayHatDelivery() ignored, no Hat Cargo");
    constexpr float delay = 1;
    _hatLanding = GameTime::Now() + double(delay + Touchdown - Descent);
}

void EggClawIntro::Update() {
    double landing = _hatLanding > 0 ? _hatLanding : BreakManager::EggTouchdownTime();
    float time = landing > 0 ? float(GameTime::Now() - landing) + Touchdown : -1;
    bool runs = time >= 0 && time < End;
    if (!runs && _time < 0) return;
    if (_time < 0 && _hatLanding == 0) GatherEgg();
    _clawRig->SetActive(runs);
    Take(runs ? At(time) : Pose());
    if (runs && (_time >= 0 || time < Descent))
        Sound(_time, time); // late joiners don't hear sounds that are over
    _time = runs ? time : -1;
    if (!runs) _hatLanding = 0;
}

// A player who joins during the delivery received the egg's parts where they hung at that moment, so this puts them
// back in place.
void EggClawIntro::GatherEgg() {
    for (Transform* part : _eggRoot->transform.Children()) {
        part->SetLocalPosition({});
        part->SetLocalRotation({});
    }
}

EggClawIntro::Pose EggClawIntro::At(float time) const {
    Pose pose;
    float carried =
        Lerp(StartHeight, ReleaseHeight, Evaluate(Ease::InOutQuad, Between(Descent, Release, time)));
    float fallen = Between(Drop, Touchdown, time), retreat = Between(Retreat, End, time);
    pose.cargo = carried * (1 - fallen * fallen);
    pose.claw = carried + Recoil(Between(Touchdown, Touchdown + 1.1f, time)) +
                (ParkHeight - ReleaseHeight) * Evaluate(Ease::InOutQuad, retreat);
    pose.spin = -28 * (1 - Evaluate(Ease::InOutSine, Between(Descent, Release, time))) +
                14 * Evaluate(Ease::InOutSine, retreat);
    pose.jaws = Evaluate(Ease::OutCubic, Between(Release, Release + 0.35f, time));
    pose.swing = time > Release ? SwingAfter(time - Release) : 0;
    return pose;
}

void EggClawIntro::Take(const Pose& pose) {
    constexpr float JawAngle = 38;
    auto lift = [](GameObject& object, float height, float yaw) {
        Vector3 place = object.transform.Position();
        object.transform.SetPosition({place.x, height, place.z});
        object.transform.SetLocalRotation(Quaternion::Euler(0, yaw, 0));
    };
    bool isHat = _hatLanding > 0;
    lift(isHat ? *_hatCargo : *_eggRoot, (isHat ? _hatRestY : _eggRestY) + pose.cargo,
         pose.cargo > 0 ? pose.spin : 0);
    lift(*_clawRig, _clawRestY + pose.claw + (isHat ? HatHeight : 0), pose.spin);
    _swingPivot->transform.SetLocalRotation(Quaternion::Euler(pose.swing, 0, 0));
    for (size_t i = 0; i < _fingers.size(); ++i)
        _fingers[i]->transform.SetLocalRotation(
            Quaternion::Euler(0, 360 * float(i) / float(_fingers.size()), 0) *
            Quaternion::Euler(-JawAngle * pose.jaws, 0, 0));
}

void EggClawIntro::Sound(float before, float now) {
    auto passes = [&](float moment) { return before < moment && moment <= now; };
    bool isHat = _hatLanding > 0;
    if (before < 0 && !isHat) MusicDirector::PlayMoment(MusicMoment::EggDelivery, Descent);
    if (passes(Descent)) SoundFX::PlayAttached(_descendSound, _clawRig->transform);
    if (passes(Release)) SoundFX::PlayAttached(_openSound, _clawRig->transform);
    if (passes(Touchdown) && !isHat) Land();
    if (passes(Retreat)) SoundFX::PlayAttached(_retractSound, _clawRig->transform);
}

void EggClawIntro::Land() {
    SoundFX::PlayAt(_landSound, _eggRoot->transform.Position());
    Landed().Raise();
}
