// How every peer shows the chicken: its gait, how it leans into turns, and how it braces for a blow
#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/audio/SoundDefinition.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/notices/WaypointTarget.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"

namespace {
constexpr float MovingThreshold = 0.3f; // any slower counts as standing

// Longer and thinner, or shorter and thicker
Vector3 Stretch(float length) {
    float across = 1 / Sqrt(length);
    return {across, across, length};
}
}

void Chicken::UpdateAnimator() {
    float delta = Time::Delta();
    _observedSpeed = delta > 0 ? Distance(transform.Position(), _lastPlace) / delta : 0;
    _lastPlace = transform.Position();
    float target = _observedSpeed < MovingThreshold ? 0
                   : _gait == Gait::Run             ? 1
                   : _gait == Gait::Walk            ? 0.5f
                                                    : 0;
    _shownSpeed = Lerp(_shownSpeed, target, Approach(10, Time::Delta()));
    if (!animator) return;
    static const AnimationName Speed("Speed"), Held("Held"), Run("Run");
    animator->SetFloat(Speed, _shownSpeed);
    animator->SetBool(Held, bool(holder));
    animator->SetBool(Run, _isRunning);
}

// Each time it gets loose, players have to find it.
void Chicken::MarkLoose() {
    if (!catchWaypoint) return;
    if (holder && std::exchange(_isMarked, false)) HudWaypoints::Clear(catchWaypoint->Key());
    if (holder || !_isRunning || std::exchange(_isMarked, true)) return;
    HudWaypoints::ClearAll(); // nothing else matters now
    HudWaypoints::Show(*catchWaypoint);
}

// Leads through the gateway, and to the choice behind it.
void Chicken::LeadHunters() {
    const Player* player = Player::Local();
    WaypointTarget* gateway = WaypointTarget::Find("gateway");
    if (!player || !gateway) return;
    auto isInLab = [&](Vector3 place) {
        return place.z > gateway->transform.Position().z - gateway->arriveRadius;
    };
    auto remind = [](const char* tip, int most = 0) { // with pauses, until it has been done
        if (Tips::AreFree()) Tips::ShowRepeating(tip, 2 * Tips::DisplaySeconds(), most);
    };
    if (isInLab(transform.Position())) {
        Tips::Withdraw("Tip_CarrySpecimen");
        HudWaypoints::Clear(gateway->id);
        // Before the gate, players can't yet see what there is to choose from.
        bool isChoosing = holder && player->WorldPosition().z > gateway->transform.Position().z;
        return isChoosing ? Tips::Explain("Tip_ChooseEnd", 2 * Tips::DisplaySeconds(), 0)
                          : Tips::Withdraw("Tip_ChooseEnd");
    }
    bool hasRoom = player->GetItemHolder()->CanTakeAnotherItem(); // few do, after carrying what opened the egg
    IsSlippery() ? Tips::Explain("Tip_SpecimenPanics", 2 * Tips::DisplaySeconds(), 2)
                 : Tips::Withdraw("Tip_SpecimenPanics");
    if (_isRunning && !IsSlippery() && hasRoom) remind("Tip_CatchSpecimen", 2); // hunters need their eyes free
    if (_isRunning && !hasRoom) remind("Tip_CatchNeedsHand");
    if (holder)
        for (const char* done : {"Tip_CatchSpecimen", "Tip_CatchNeedsHand"}) Tips::Withdraw(done);
    if (!holder) return;
    const bool isCarrier = holder == player->GetItemHolder();
    if (isCarrier) remind("Tip_CarrySpecimen");
    if (HudWaypoints::IsShowing(gateway->id)) return;
    HudWaypoints::Show(*gateway);                      // the others go there too
    if (isCarrier) Tips::Explain("Tip_CarrySpecimen"); // replaces the tip about catching it
}

void Chicken::UpdateRunLoop() {
    if (!runLoop) return;
    bool wanted = _isRunning && !holder && _shownSpeed > 0.15f && !_silent &&
                  SoundFX::IsListenerInRange(transform.Position(), runLoop->maxDistance);
    if (wanted && !_runSound.IsPlaying()) _runSound = SoundFX::PlayLoopAttached(runLoop, transform);
    if (wanted || !_runSound.IsValid()) return;
    _runSound.Stop(runLoopFade);
    _runSound = {};
}

void Chicken::UpdatePose() {
    float delta = Time::Delta(), yaw = transform.EulerAngles().y, settled = Approach(bankResponse, delta);
    float rate = delta > 0 ? DeltaAngle(_lastYaw, yaw) / delta : 0;
    _lastYaw = yaw;
    _yawRate = Lerp(_yawRate, rate, settled);
    if (!animator || &animator->transform == &transform) return;

    bool leans = _isRunning && _gait == Gait::Run && !holder && _observedSpeed >= MovingThreshold;
    _bank =
        Lerp(_bank, leans ? -Clamp(_yawRate / turnRateForFullBank, -1.0f, 1.0f) * maxBankAngle : 0, settled);
    Quaternion own = transform.Rotation(), lean = Quaternion::AngleAxis(_bank, own * Vector3::Forward());
    Transform& model = animator->transform;
    if (_chargeBeat == ChargeBeat::None) return model.SetRotation(lean * own * _modelRest);

    UpdateChargePose();
    Quaternion pitch = Quaternion::AngleAxis(_posePitch, own * Vector3::Right());
    model.SetLocalScale(_modelScale * _poseScale);
    model.SetPose(transform.Position() + pitch * (own * Vector3(0, _pivotHeight * _poseScale.y, 0)),
                  lean * pitch * own * _modelRest);
}

void Chicken::UpdateChargePose() {
    constexpr float LeapPitchPerSpeed = 6, LeapMaxPitch = 40;
    float delta = Time::Delta(), height = transform.Position().y;
    float rising = delta > 0 ? (height - _poseLastY) / delta : 0;
    _poseLastY = height;
    if (_chargeBeat == ChargeBeat::Impact) { // squashed, and wobbling back
        float t = float(Time::Now() - _chargeBeatAt) / impactRecover,
              wobble = Exp(-4.6f * t) * Cos(3 * Pi * t);
        _posePitch = chargePitch * (1 - wobble);
        _poseScale = LerpUnclamped(Stretch(chargeStretch), Stretch(impactSquash), wobble);
        return;
    }
    float target = _chargeBeat == ChargeBeat::Leap
                       ? Clamp(-LeapPitchPerSpeed * rising, -LeapMaxPitch, LeapMaxPitch)
                       : chargePitch;
    float settled = Approach(25, Time::Delta());
    _posePitch = Lerp(_posePitch, target, settled);
    _poseScale = Lerp(_poseScale, Stretch(chargeStretch), settled);
}

void Chicken::SetChargeBeat(ChargeBeat beat) {
    _chargeBeat = beat;
    _chargeBeatAt = Time::Now();
    _poseLastY = transform.Position().y;
}

void Chicken::PlayImpact() {
    SetChargeBeat(ChargeBeat::Impact);
    SpawnFeathers(true);
}
