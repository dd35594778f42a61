/*
 * Keeps the server's account of who did how much. Work, hits and spending are reported through
 * static methods, while income comes from the finance manager's transactions; all of it counts
 * only while _tracking is set, as ServerBeginShift does. Update samples everybody's statistics at
 * intervals of the game's clock and turns recent work into an activity level for each player. The
 * shift's figures start afresh with each shift, but lifetime work carries on and goes into the
 * save.
 */
#include "game/daycycle/ShiftSummaryManager.h"

#include "engine/base/Log.h"
#include "engine/math/Scalar.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/FinanceManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/save/SavePart.h"
#include "game/words/Money.h"

COMPONENT_CLASS(ShiftSummaryManager) {
    PRIVATE_FIELDS(sampleIntervalMinutes, activityHalfLife);
    COMMAND(CmdSetReady, AnyClient);
}

namespace {
float ClockMinutes() { return BreakManager::Clock() ? BreakManager::Clock()->InGameMinutes() : 0; }

// Returns 0 if there is no player behind the connection; the reports ignore that number.
uint64_t PlayerOf(const Connection* worker) {
    const PlayerController* player = PlayerController::Of(worker);
    return player ? player->steamId.Get() : 0;
}

// Tries the object as a player's controller, then as a character, and finally asks for its owner,
// so that work done by some other object counts for the client that owns it.
uint64_t PlayerOf(const NetworkIdentity& worker) {
    if (const PlayerController* player = worker.gameObject.Get<PlayerController>()) return player->steamId;
    if (const Player* character = worker.gameObject.Get<Player>(); character && character->playerController)
        return character->playerController->steamId;
    return PlayerOf(worker.Owner());
}

// Takes the function and not an object, because no manager exists yet when static variables are
// set up.
SavePart s_summary(SaveMember::shiftSummary, &ShiftSummaryManager::Instance);
}

void ShiftSummaryManager::Awake() {
    // The first manager stays; a later one destroys its own object.
    if (*s_instance) return Destroy(gameObject);
    *s_instance = this;
}

void ShiftSummaryManager::OnServerStart() {
    FinanceManager::ServerOnTransaction().Add(this,
                                              [this](uint64_t player, int cents, const std::string& reason) {
                                                  CountIncome(player, cents, reason);
                                              });
    Player::ServerFell().Add(
        this, [](const Connection* player) { ServerReportWork(player, WorkCategory::Ragdoll, 1); });
}

void ShiftSummaryManager::Update() {
    if (!IsServer()) return;
    StepActivity();
    if (_simulating && AllPlayersReady()) ServerClearSummary();
    // ServerBeginShift takes a sample right away, so there is a last one to compare with.
    if (_tracking && ClockMinutes() - _sampleClockMinutes.back() >= _sampleIntervalMinutes) RecordSample();
}

// Reports

void ShiftSummaryManager::ServerReportWork(uint64_t player, WorkCategory category, float amount) {
    SERVER_ONLY();
    ShiftSummaryManager* manager = Instance();
    // Written as !(amount > 0) to turn away NaN as well, which amount <= 0 would let through.
    if (!manager || !manager->_tracking || player == 0 || !(amount > 0)) return;
    manager->_shift[player].work.at(size_t(category)) += amount;
    manager->_lifetimeWork[player].at(size_t(category)) += amount;
    manager->_activityPoints[player] += amount * WorkCategories::PointsPerUnit(category);
}

void ShiftSummaryManager::ServerReportWork(const Connection* worker, WorkCategory category, float amount) {
    SERVER_ONLY();
    ServerReportWork(PlayerOf(worker), category, amount);
}

void ShiftSummaryManager::ServerReportWork(const NetworkIdentity* worker, WorkCategory category,
                                           float amount) {
    SERVER_ONLY();
    if (!worker) return;
    uint64_t player = PlayerOf(*worker);
    // The log names the kind of work and the object; the call below then drops the report because
    // of the 0.
    if (player == 0)
        LogError("[ShiftSummary] {} reported against '{}', not a player or owned by one",
                 TypeOf<WorkCategory>().Names()[size_t(category)], worker->gameObject.name);
    ServerReportWork(player, category, amount);
}

void ShiftSummaryManager::ServerReportHit(uint64_t player) {
    SERVER_ONLY();
    if (Instance() && Instance()->_tracking && player != 0) ++Instance()->_shift[player].hits;
}

void ShiftSummaryManager::ServerReportHit(const Connection* worker) {
    SERVER_ONLY();
    ServerReportHit(PlayerOf(worker));
}

void ShiftSummaryManager::ServerReportShopSpend(uint64_t player, int cents) {
    SERVER_ONLY();
    if (!Instance() || !Instance()->_tracking || player == 0 || cents <= 0) return;
    int& spend = Instance()->_shift[player].spend;
    spend = Money::Add(spend, cents);
}

// Gambling wins aren't income.
void ShiftSummaryManager::CountIncome(uint64_t player, int cents, const std::string& reason) {
    // Reasons are compared as text, so a prize paid under any other key counts as income.
    bool isWon = reason == "Reason_Slot_Win" || reason == "Reason_PrizeWheel_Win";
    if (!_tracking || player == 0 || cents < 1 || isWon) return;
    int& income = _shift[player].income;
    income = Money::Add(income, cents);
    _shiftEarnedCents = Money::Add(_shiftEarnedCents, cents);
}

// The shift

void ShiftSummaryManager::ServerBeginShift() {
    SERVER_ONLY();
    ServerClearSummary();
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    _stepIndexAtShiftStart = tasks ? tasks->StepIndex() : 0;
    _shift.Clear();
    _sampleClockMinutes.clear();
    _tracking = true;
    // The summary counts days from 1.
    _currentDay = SaveManager::Today() + 1;
    _shiftEarnedCents = 0;
    // Has to come after the clearing above, since a sample is padded to the number of earlier
    // ones, which must be none here.
    RecordSample();
    LogInfo("[ShiftSummary] Shift tracking started");
}

void ShiftSummaryManager::RecordSample() {
    // The players come before the clock's minute, so that the size still is the number of earlier
    // samples. Somebody who joins before the third sample gets two zeros first and ends up with
    // three entries like the others.
    for (PlayerController* player : GameManager::GetKnownPlayers())
        _shift[player->steamId].Sample(_sampleClockMinutes.size());
    _sampleClockMinutes.push_back(ClockMinutes());
}

// A player without an entry gets a shared empty one, so that asking doesn't add anybody to the
// shift.
const ShiftStatistics& ShiftSummaryManager::GetStatistics(uint64_t player) const {
    static const ShiftStatistics none;
    const ShiftStatistics* statistics = _shift.Find(player);
    return statistics ? *statistics : none;
}

int ShiftSummaryManager::GetTotalIncome() const {
    int total = 0;
    for (const auto& [player, statistics] : _shift) total = Money::Add(total, statistics.income);
    return total;
}

ShiftStatistics::Work ShiftSummaryManager::GetLifetimeWork(uint64_t player) const {
    const ShiftStatistics::Work* work = _lifetimeWork.Find(player);
    return work ? *work : ShiftStatistics::Work{};
}

// How busy everybody is

// Points fade; the remaining ones show how many are earned per second. One per second counts as fully busy.
void ShiftSummaryManager::StepActivity() {
    if (_activityPoints.Empty()) return;
    // The factor is ln 2, so points halve every _activityHalfLife seconds, which mustn't be 0. At
    // a steady point per second, loss and gain balance at 1 / rate points, about 14.4 for a
    // half-life of 10 seconds; rate * points is then 1, which is level 100.
    float rate = 0.6931472f / _activityHalfLife;
    float decay = Exp(-rate * Time::Delta());
    // Points fade every frame, but levels are published once per second at most.
    bool publishes = Time::Unscaled() >= _nextActivityPublish;
    if (publishes) _nextActivityPublish = Time::Unscaled() + 1;
    for (auto& [player, points] : _activityPoints) {
        points *= decay;
        if (!publishes) continue;
        int level = RoundToInt(100 * Clamp01(rate * points));
        const uint8_t* shown = _activity.Find(player);
        int old = shown ? *shown : 0;
        // Small changes are held back: from 50, a level of 54 isn't published and 55 is. A drop to
        // 0 always is, or a player who has stopped could go on showing a 3.
        if (std::abs(level - old) > 4 || (level == 0 && old != 0)) _activity.Set(player, uint8_t(level));
    }
}

// From 0 to 1, and 0 for a player who has no level yet or if there is no manager.
float ShiftSummaryManager::GetActivity(uint64_t player) {
    const uint8_t* level = Instance() ? Instance()->_activity.Find(player) : nullptr;
    return level ? float(*level) / 100 : 0;
}

// Saves

ShiftSummarySaveData ShiftSummaryManager::GetSaveData() const {
    ShiftSummarySaveData data;
    for (const auto& [player, work] : _lifetimeWork)
        data.lifetime.push_back({player, std::vector(work.begin(), work.end())});
    return data;
}

void ShiftSummaryManager::LoadSaveData(const ShiftSummarySaveData& data) {
    // A load replaces the amounts of the world before; it doesn't add to them.
    _lifetimeWork.Clear();
    for (const LifetimeWork& entry : data.lifetime) {
        if (entry.steamId == 0) continue;
        ShiftStatistics::Work work{};
        // Amounts go by position, so the order of the categories matters to saves. If a save has
        // fewer of them, the rest stay 0; if it has more, the surplus is ignored.
        std::copy_n(entry.amounts.begin(), std::min(entry.amounts.size(), work.size()), work.begin());
        _lifetimeWork[entry.steamId] = work;
    }
}
