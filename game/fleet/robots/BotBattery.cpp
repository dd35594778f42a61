/*
 * Turns charge, time of day and the state of the robot into one answer, MayWork, and acts when
 * that answer changes. Each server update first looks for a new day, then sends the robot home if
 * it has just lost its permission, then drains or charges it. The exact charge stays in _charge,
 * while peers get a rounded copy.
 */
#include "game/fleet/robots/BotBattery.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/fleet/robots/IFleetBot.h"
#include "game/player/PlayerController.h"
#include "game/words/LocalizedFormat.h"

COMPONENT_CLASS(BotBattery) {
    FIELDS(workSeconds, chargeSeconds, durationScale, chargeTimeScale, worksThroughBreakFromLevel,
           minChargeAfterRevive);
}

void BotBattery::Awake() {
    _bot = gameObject.Get<IFleetBot>();
    _level = gameObject.Get<BotLevel>();
}

bool BotBattery::PhaseAllowsWork() const {
    switch (BreakManager::Phase()) {
    case BreakManager::State::Work: return true;
    case BreakManager::State::Break:
    case BreakManager::State::WaitingForExit:
        // With the default of 10, a robot of level 9 stops for the break and one of level 10 goes
        // on.
        return worksThroughBreakFromLevel >= 1 &&
               BotLevel::LevelOf(_level.Get()) >= worksThroughBreakFromLevel;
    default: return false;
    }
}

bool BotBattery::MayWork() const {
    return _bot && _bot->IsOperational() && !_recovering && _charge > 0 && PhaseAllowsWork();
}

void BotBattery::Update() {
    if (!IsServer() || !_bot) return;
    // Comes before the check for a working robot, so that a broken one is recharged as well and no
    // phase change is missed.
    if (IsNewDay()) {
        SetCharge(1);
        _recovering = false;
    }
    if (!_bot->IsOperational()) return;

    bool mayWork = MayWork();
    // The exchange remembers this frame's answer, so the order to return is given once, on the
    // change from true to false, and not in each frame after it.
    if (std::exchange(_wasWorking, mayWork) && !mayWork) _bot->ServerAbandonJobAndReturn();
    if (mayWork && _bot->IsActivelyWorking() && !_bot->IsCommuting())
        Drain();
    else if (_bot->AtPad())
        Charge();
}

// The night can turn straight into work, if somebody was up before the others.
bool BotBattery::IsNewDay() {
    using enum BreakManager::State;
    // Overwrites the remembered phase, so it may be called only once per update: a second call
    // would see no change.
    BreakManager::State now = BreakManager::Phase(), before = std::exchange(_lastPhase, now);
    return (before == WaitingForStart && now != WaitingForStart) || (before == Sleep && now == Work);
}

void BotBattery::Drain() {
    float seconds = workSeconds * BotLevel::SampleOn(_level.Get(), durationScale);
    // For 240 seconds, half a second of work costs 0.5 / 240, about 0.2 percent. The lower limit
    // prevents a division by zero.
    SetCharge(_charge - Time::Delta() / Max(seconds, 0.01f));
    if (_charge > 0) return;
    _recovering = true;
    PlayerController::ServerShowTipToAll("Tip_RobotFlat"); // otherwise they would only see it stay away
}

void BotBattery::Charge() {
    float seconds = chargeSeconds * BotLevel::SampleOn(_level.Get(), chargeTimeScale);
    SetCharge(_charge + Time::Delta() / Max(seconds, 0.01f));
    if (_charge >= 1) _recovering = false;
}

void BotBattery::SetCharge(float charge) {
    _charge = Clamp01(charge);
    // Rounding keeps the synced value from changing in every frame: 0.4567 is sent as 0.46. Small
    // steps still add up in _charge.
    _charge01 = Round(_charge * 100) / 100;
}

// Only ever raises the charge: 0.1 becomes 0.25, but 0.6 stays.
void BotBattery::ServerTopUpAfterRevive() { SetCharge(Max(_charge, minChargeAfterRevive)); }

// What it reports

ItemAttribute BotBattery::ChargeMeter() const {
    return ItemAttribute::Meter("Attr_Charge", _charge01, LocalizedFormat::Percent(Round(_charge01 * 100)));
}

const char* BotBattery::PhaseKey(const BotBattery* battery) {
    return battery && battery->IsFullyCharged() && battery->OffShift() ? "BotPhase_OffShift"
                                                                       : "BotPhase_Charging";
}
