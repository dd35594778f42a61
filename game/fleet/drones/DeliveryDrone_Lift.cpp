// The drone with a collector: it picks the robot up where it is waiting, holds it over its work, and sets it down
// again.
#include "engine/base/Log.h"
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/pickups/RobotCargo.h"

// It descends from straight above, while the collector keeps still.
void DeliveryDrone::FlyToCollector() {
    if (!_liftTarget || !_liftTarget->WantsLift()) return AbortLift("collector no longer needs a lift");
    Vector3 hook = _liftTarget->transform.Position() + LiftOffset();
    if (!_liftTarget->IsSettledForLift()) _step = 0;
    if (_step == 0) {
        if (!Fly(hook + Vector3(0, botApproachHeight, 0))) return;
        _step = 1;
        _stepTimer = botDescentTimeout;
    }
    if (StepIsOver()) return AbortLift("couldn't complete the descent onto the collector");
    TurnTo(_liftTarget->transform.EulerAngles().y);
    TrackPoint(hook);
    if (Distance(transform.Position(), hook) > arriveDistance) return;
    if (!_liftTarget->ServerBeginAirlift()) return AbortLift("collector refused the lift");
    _carriedBot = std::exchange(_liftTarget, nullptr); // its claim stays
    _blend.Begin(_carriedBot->transform, attachDuration);
    _scanTimer = 0;
    _holdStarted = Time::Now();
    SetState(DroneState::Airlifting);
}

void DeliveryDrone::Airlift() {
    if (!_carriedBot) return SetState(DroneState::ToHome);
    if (!_carriedBot->IsOperational()) return BeginSetDown(AfterLanding::ResumeWork);
    if ((_scanTimer -= Time::Delta()) <= 0) {
        _scanTimer = airliftScanInterval;
        if (_carriedBot->AirliftDone() || !_carriedBot->TryGetLiftTarget(_workPoint))
            return BeginSetDown(AfterLanding::ResumeWork);
    }
    _facePoint = _workPoint;
    float above = _carriedBot->CollectRange() * airliftReachFraction;
    if (!Fly(_workPoint + Vector3(0, above, 0) + LiftOffset()))
        _holdStarted = Time::Now();
    else if (Time::Now() - _holdStarted >= double(airliftHoldTimeout))
        BeginSetDown(AfterLanding::ResumeWork);
}

void DeliveryDrone::BeginSetDown(AfterLanding then) {
    _afterLanding = then;
    SetState(DroneState::LandingCollector);
}

void DeliveryDrone::LandCollector() {
    if (!_carriedBot) return SetState(DroneState::ToHome);
    Vector3 ground = SetDownPoint();
    if (!Fly(ground + LiftOffset()) || !_carriedBot) return;
    Ref<CollectorBot> robot = std::exchange(_carriedBot, nullptr);
    RobotCargo::Release(*robot, *this);
    robot->ServerEndAirlift(ground, _afterLanding == AfterLanding::ResumeWork);
    Tell(fmt::format("set '{}' back down", robot->gameObject.name));
    if (_afterLanding == AfterLanding::Halt) return SetState(DroneState::Broken);
    if (!BatteryAllowsWork()) return SetState(DroneState::Charging);
    if (!TryTakeJob()) SetState(DroneState::ToHome);
}

Vector3 DeliveryDrone::SetDownPoint() const {
    Vector3 below = _carriedBot->transform.Position();
    auto isClear = [this](Vector3 place) {
        return std::ranges::none_of(CollectorBot::All(), [&](const CollectorBot* robot) {
            return _carriedBot != robot && Distance(robot->transform.Position(), place) < botSetDownSpacing;
        });
    };
    for (int ring = 0; ring <= 3; ++ring)
        for (int i = 0; i < (ring == 0 ? 1 : 8); ++i) {
            float angle = float(i) * Pi / 4, away = float(ring) * botSetDownSpacing;
            std::optional<Vector3> place =
                Navigation::Sample(below + Vector3(Cos(angle), 0, Sin(angle)) * away, navSampleDistance,
                                   CollectorBot::DryGround());
            if (place && isClear(*place)) return *place;
        }
    return _home;
}

void DeliveryDrone::AbortLift(std::string_view reason) {
    Tell(fmt::format("abandoned a lift: {}", reason));
    if (Ref<CollectorBot> target = std::exchange(_liftTarget, nullptr)) RobotCargo::Release(*target, *this);
    if (_carriedBot && _phase != DroneState::LandingCollector) return BeginSetDown(AfterLanding::ResumeWork);
    if (_carriedBot)
        LogWarning("[DeliveryDrone] '{}' no place to set down '{}', releasing in place.", gameObject.name,
                   _carriedBot->gameObject.name);
    DropCollector();
    SetState(DroneState::ToHome);
}

void DeliveryDrone::DropCollector() {
    Ref<CollectorBot> robot = std::exchange(_carriedBot, nullptr);
    if (!robot) return;
    RobotCargo::Release(*robot, *this);
    robot->ServerAbortAirlift();
}

void DeliveryDrone::ServerDropPassenger(const CollectorBot& robot) {
    for (DeliveryDrone* drone : All()) {
        if (drone->_carriedBot != &robot) continue;
        RobotCargo::Release(robot, *drone);
        drone->_carriedBot = nullptr;
        drone->Tell(fmt::format("let go of '{}', which was recalled", robot.gameObject.name));
        bool wasLanding = drone->_phase == DroneState::LandingCollector;
        drone->SetState(!wasLanding                                    ? DroneState::ToHome
                        : drone->_afterLanding == AfterLanding::Charge ? DroneState::Charging
                        : drone->_afterLanding == AfterLanding::Halt   ? DroneState::Broken
                                                                       : DroneState::ToHome);
    }
}
