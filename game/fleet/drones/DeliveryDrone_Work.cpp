// What the drone does, phase by phase.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/drones/DepositDropPoint.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/pickups/RobotCargo.h"
#include "game/tools/Bucket.h"

void DeliveryDrone::SetState(DroneState state) {
    using enum DroneState;
    if (state == Landed || state == ToHome || state == Charging) _commuting = true;
    if (state == Grabbing || state == Airlifting) _commuting = false;
    _phase = state;
    _airborne = state != Landed;
    _isHome = false;
    _facePoint = std::nullopt;
    _destination = std::nullopt;
    _route.Clear();
    _progress.Reset();
    _step = 0;
    _stepTimer = 0;
}

void DeliveryDrone::Think() {
    using enum DroneState;
    bool isOffDuty = _phase == LandingCollector || _phase == Charging || _phase == DroneState::Broken;
    if (!BatteryAllowsWork() && !isOffDuty) return ServerAbandonJobAndReturn();
    switch (_phase) {
    case Landed: return Land();
    case ToBucket: return FlyToBucket();
    case Grabbing: return Grab();
    case ToDeposit: return FlyToDeposit();
    case Releasing: return Release();
    case ToCollector: return FlyToCollector();
    case Airlifting: return Airlift();
    case LandingCollector: return LandCollector();
    case ToHome: return GoHome();
    case Charging: return Charge();
    case DroneState::Broken: return StayBroken();
    }
}

bool DeliveryDrone::StepIsOver() { return (_stepTimer -= Time::Delta()) <= 0; }

void DeliveryDrone::AbortJob(std::string_view reason) {
    Tell(fmt::format("abandoned its job: {}", reason));
    if (Ref<Bucket> target = std::exchange(_target, nullptr)) RobotCargo::Release(*target, *this);
    ReleaseCarried();
    ReleaseDropPoint();
    if (_carriedBot || _liftTarget) return AbortLift(reason);
    SetState(DroneState::ToHome);
}

// A bucket, from pickup to the machine

bool DeliveryDrone::IsGone(const Bucket& bucket) const {
    return !bucket.IsFree() || RobotCargo::IsClaimedByOther(bucket, *this);
}

void DeliveryDrone::FlyToBucket() {
    if (!_target || IsGone(*_target) || !IsHaulable(*_target)) return AbortJob("target bucket is gone");
    Vector3 above = _target->transform.Position() + Vector3(0, grabHoverHeight, 0);
    if (!Fly(above)) return;
    _holdPoint = above;
    SetState(DroneState::Grabbing);
}

void DeliveryDrone::Grab() {
    Hover(_holdPoint);
    if (_step < 2 && (!_target || IsGone(*_target))) return AbortJob("bucket taken while grabbing");
    if (_step == 2 && !_carried) return AbortJob("lost the bucket while grabbing");
    if (!StepIsOver()) return;
    _stepTimer = gripperDuration;
    if (_step == 0) {
        _grippersOpen = true;
    } else if (_step == 1) {
        _grippersOpen = false;
        PickUp(*_target);
        _target = nullptr;
    } else {
        return SetState(DroneState::ToDeposit);
    }
    ++_step;
}

void DeliveryDrone::PickUp(Bucket& bucket) {
    _carried = &bucket;
    bucket.ServerGiveToHost();
    RobotCargo::SetCarried(bucket, *this);
    if (auto* body = bucket.gameObject.Get<Rigidbody>()) body->SetKinematic(true);
    _blend.Begin(bucket.transform, attachDuration);
}

void DeliveryDrone::ReleaseCarried() {
    Ref<Bucket> bucket = std::exchange(_carried, nullptr);
    if (!bucket) return;
    RobotCargo::Release(*bucket, *this);
    RobotCargo::ClearCarried(*bucket, *this);
    auto* body = bucket->gameObject.Get<Rigidbody>();
    if (bucket->holder || !body) return;
    body->SetKinematic(false);
    body->SetVelocity({});
    body->SetAngularVelocity({});
}

void DeliveryDrone::FlyToDeposit() {
    if (!_carried) return AbortJob("lost the bucket");
    if (DepositDropPoint::All().empty()) return AbortJob("no deposit drop point in the scene");
    if (!TryClaimDropPoint()) {
        Fly(HoldingPoint());
        return;
    }
    std::vector<Vector3> places = _dropPoint->FreePlaces();
    Vector3 place = places.empty() ? _dropPoint->transform.Position() : places.front();
    if (!Fly(place)) return;
    _holdPoint = place;
    SetState(DroneState::Releasing);
    _stepTimer = gripperDuration; // until the bucket stops swinging
}

void DeliveryDrone::Release() {
    Hover(_holdPoint);
    if (!StepIsOver()) return;
    _stepTimer = gripperDuration;
    if (_step++ == 0) {
        if (_carried) Tell(fmt::format("delivered '{}'", _carried->gameObject.name));
        _grippersOpen = true;
        return ReleaseCarried();
    }
    _grippersOpen = false;
    ReleaseDropPoint();
    if (!TryTakeJob()) SetState(DroneState::ToHome);
}

// At home

void DeliveryDrone::RestAtPad() {
    float distance = Distance(transform.Position(), _home);
    if (distance > settleSnapRange)
        return ServerRecallHome(fmt::format("parked {:.1f}m from its pad", distance));
    TrackPoint(_home);
    TurnTo(_homeYaw);
    _airborne = false;
}

void DeliveryDrone::Land() {
    RestAtPad();
    if ((_scanTimer -= Time::Delta()) > 0) return;
    _scanTimer = jobScanInterval;
    if (!TryTakeJob()) TellWhyIdle();
}

void DeliveryDrone::GoHome() {
    if (_noRouteSeconds >= stuckTimeout) return ServerRecallHome("couldn't route home");
    if ((_scanTimer -= Time::Delta()) <= 0) {
        _scanTimer = jobScanInterval;
        if (TryTakeJob()) return;
    }
    if (Fly(_home)) SetState(DroneState::Landed);
}

void DeliveryDrone::Charge() {
    if (BatteryAllowsWork()) return SetState(AtPad() ? DroneState::Landed : DroneState::ToHome);
    if (_isHome) return RestAtPad();
    if (_noRouteSeconds >= stuckTimeout) return ServerRecallHome("couldn't route to its pad to charge");
    _isHome = AtPad() || Fly(_home);
}

void DeliveryDrone::StayBroken() {
    if (!IsBroken()) return SetState(AtPad() ? DroneState::Landed : DroneState::ToHome);
    if (_isHome) return RestAtPad();
    if (_noRouteSeconds >= stuckTimeout) return ServerRecallHome("broke down and couldn't fly home");
    _isHome = Fly(_home);
}
