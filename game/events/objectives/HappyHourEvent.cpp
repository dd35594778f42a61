/*
 * Sets the crew an earnings target based on how the shift has gone so far. CountPayment adds
 * qualifying payments to the shift's total all day, and to the event's progress while _open is
 * set. ServerTick compares that progress with the target and the deadline, and goes on to
 * ServerPass, with pills as a reward, or to ServerFail, which forces sleep unless chill mode is
 * on.
 */
#include "game/events/objectives/HappyHourEvent.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/broadcast/PADirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/FinanceManager.h"
#include "game/machines/PillVendingMachine.h"
#include "game/player/GameManager.h"
#include "game/services/Achievements.h"
#include "game/shop/ShopDispenser.h"
#include "game/tools/Pill.h"
#include "game/words/Money.h"

#include <algorithm>

COMPONENT_CLASS(HappyHourEvent) {
    FIELDS(endOnTargetMet, marginPercent, qualifyingReasons, minimumCentsPerPlayer,
           minimumShiftCentsPerPlayer, roundToCents, dispenser, pillMachine, pillsPerPlayer, maxPills,
           correctionGasSeconds, chargeSleepAidFee, passAnnouncement, rewardAnnouncement, failAnnouncement);
}

HappyHourEvent::HappyHourEvent() : GoalEvent("HappyHour") {
    windowMinutes = 300;
    beginAnnouncement = "HappyHourBegin";
}

std::string HappyHourEvent::Amount(int cents) const { return Money::Rounded(cents); }

// Chill mode has no penalty, so it gets a text of its own.
std::string HappyHourEvent::FailedKey() const {
    return BreakManager::IsChill() ? "HappyHour_FailedEasy" : Super::FailedKey();
}

void HappyHourEvent::Awake() {
    Super::Awake();
    // Subscribing here, not when the event begins, lets the shift's total build up beforehand;
    // ServerCanRun and ComputeTarget depend on it.
    FinanceManager::ServerOnTransaction().Add(
        this, [this](uint64_t, int cents, const std::string& reason) { CountPayment(cents, reason); });
    // These checks only log. Without a dispenser or a pill template the event can still run, but
    // PillCount gives 0 and no pills drop.
    if (!dispenser) LogError("[HappyHourEvent] 'dispenser' is not assigned");
    if (!pillMachine)
        LogError("[HappyHourEvent] 'pillMachine' is not assigned");
    else if (!pillMachine->PillTemplate())
        LogError("[HappyHourEvent] pill machine '{}' has no pill template", pillMachine->gameObject.name);
    if (qualifyingReasons.empty()) LogError("[HappyHourEvent] 'qualifyingReasons' is empty");
}

void HappyHourEvent::OnServerDayStart() {
    _shiftCents = 0;
    _shiftStartMinutes = Now();
}

// Whoever was paid
void HappyHourEvent::CountPayment(int cents, const std::string& reason) {
    bool counts =
        std::find(qualifyingReasons.begin(), qualifyingReasons.end(), reason) != qualifyingReasons.end();
    // Amounts of zero or less are left out, so spending never lowers the total.
    if (cents <= 0 || reason.empty() || !counts) return;
    _shiftCents = Money::Add(_shiftCents, cents);
    // Sending isn't forced for each payment; ServerTick passes the sum on at the regular interval.
    if (_open) ServerAdd(cents, false);
}

bool HappyHourEvent::ServerCanRun() const {
    // The values index the array in which Refuse notes the day of each reason, so they must stay
    // below its size of 3.
    enum { Late, Poor };
    // This has to come before IsTooLate, which uses the clock without checking it.
    if (!Clock()) {
        LogError("[HappyHourEvent] No DayClock on the EventDirector");
        return false;
    }
    if (IsTooLate())
        return Refuse(Late, fmt::format("Skipped: {}-minute window from {} runs past bell at {}:00",
                                        windowMinutes, DayClock::FormatTime(Now()), Clock()->SleepHour()));
    // With three players and the default of 2500, the crew needs 7500 cents.
    int needed = minimumShiftCentsPerPlayer * GameManager::PlayerCount();
    return _shiftCents >= needed ||
           Refuse(Poor, fmt::format("Skipped: earned {}c today, need {}c", _shiftCents, needed));
}

void HappyHourEvent::OnServerBegin() {
    // The deadline comes first, since ComputeTarget works with the minutes left until then.
    ServerSetDeadline();
    ServerOpen(ComputeTarget());
    LogInfo("[HappyHourEvent] Audit opened at {}, target {} by {} (shift so far: {})",
            DayClock::FormatTime(Now()), Money::Exact(_target), DayClock::FormatTime(float(_deadlineMinutes)),
            Money::Exact(_shiftCents));
}

// Projects the shift's earning rate onto the time left and adds the margin. For example, 10000
// cents in 240 minutes, with 300 minutes left and a margin of 50 percent, give about 18750,
// rounded up to 18800. For two players the minimum of 2000 would not matter here.
int HappyHourEvent::ComputeTarget() const {
    // At least one minute is assumed, which avoids a division by zero right at the start of the
    // shift.
    float centsPerMinute = float(_shiftCents) / Max(1, Now() - _shiftStartMinutes);
    float expected = Max(1, ServerMinutesLeft()) * centsPerMinute * (1 + float(marginPercent) / 100);
    int64_t least = int64_t(minimumCentsPerPlayer) * GameManager::PlayerCount();
    int64_t cents = std::max(int64_t(std::ceil(expected)), least), step = std::max(1, roundToCents);
    // Rounds up to a whole step. The result is at least 1, because a target of 0 would count as
    // unknown.
    return std::max(1, Money::Limit((cents + step - 1) / step * step));
}

void HappyHourEvent::ServerTick() {
    if (!_open) return;
    bool passed = _outcome == EventObjectiveVerdict::Passed;
    // The target is checked before the deadline, so reaching it by the last tick still passes.
    if (!passed && _done >= _target) return ServerPass();
    if (!DeadlineReached()) return ServerTellState(false);
    // An event that has already passed gets here when it stayed open for show; at the deadline it
    // just ends.
    if (!passed) return ServerFail();
    _open = false;
    ServerRequestEnd();
}

// Success

void HappyHourEvent::ServerPass() {
    ServerJudge(EventObjectiveVerdict::Passed);
    LogInfo("[HappyHourEvent] Audit passed: {} of {}", Money::Exact(_done), Money::Exact(_target));
    Announce(passAnnouncement);
    Achievements::ServerGrantCrew("AUDIT_PASSED");
    ServerReward();
    // ServerJudge has cleared _open. Setting it again lets CountPayment go on adding, while the
    // Passed outcome keeps ServerTick from rewarding twice.
    if (endOnTargetMet)
        ServerRequestEnd();
    else
        _open = true; // until the deadline, earnings are still shown
}

int HappyHourEvent::PillCount() const {
    bool canGive = dispenser && pillMachine && pillMachine->PillTemplate();
    // One pill each by default, up to 6: four players get 4, eight get 6. maxPills must not be
    // negative, as std::clamp needs ordered bounds.
    return canGive ? std::clamp(GameManager::PlayerCount() * pillsPerPlayer, 0, maxPills) : 0;
}

// They drop once they have been announced.
void HappyHourEvent::ServerReward() {
    int count = PillCount();
    if (count == 0) return;
    if (PADirector* announcer = PADirector::Instance())
        return announcer->ServerAnnounce(
            rewardAnnouncement, "", false, [self = Ref<HappyHourEvent>(this), count](bool spoken) {
                if (!spoken)
                    LogWarning("[HappyHourEvent] Reward line never said (queue drop "
                               "or missing id)");
                if (self) self->DispensePills(count);
            });
    LogError("[HappyHourEvent] No PADirector");
    DispensePills(count);
}

void HappyHourEvent::DispensePills(int count) {
    // Checked again because the server or the machines may have gone while the announcement was
    // waiting.
    if (!NetworkServer::IsActive() || PillCount() == 0) return;
    for (int i = 0; i < count; ++i)
        dispenser->ServerDispense(
            &pillMachine->PillTemplate()->gameObject,
            [machine = pillMachine](GameObject& pill) {
                if (machine) machine->ServerConfigureFreePill(*pill.Get<Pill>());
            },
            true);
    LogInfo("[HappyHourEvent] Dispensed {} pill(s).", count);
}

// Failure

void HappyHourEvent::ServerFail() {
    bool chill = BreakManager::IsChill();
    if (!chill) Announce(failAnnouncement);
    // The verdict must be in before ServerForceSleep ends the events; otherwise OnServerEnd would
    // find none and send None.
    ServerJudge(EventObjectiveVerdict::Failed);
    Achievements::ServerGrantCrew("AUDIT_FAILED");
    LogInfo("[HappyHourEvent] Audit failed: {} of {}{}", Money::Exact(_done), Money::Exact(_target),
            chill ? " (chill mode: no penalty)" : "");
    if (!chill) {
        if (BreakManager* day = BreakManager::Instance())
            day->ServerForceSleep(correctionGasSeconds, chargeSleepAidFee); // this ends all events
        else
            LogError("[HappyHourEvent] No BreakManager");
    }
    // In chill mode, or without a BreakManager, this is what ends the event, as ServerTick does
    // nothing once _open is false.
    ServerRequestEnd();
}
