#include "engine/base/Log.h"
#include "engine/math/Scalar.h"
#include "engine/net/NetworkManager.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/day/NightOrder.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DreamEggLedger.h"
#include "game/daycycle/ShiftAward.h"
#include "game/daycycle/ShiftSimulation.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/services/Achievements.h"
#include "game/words/Money.h"

#include <algorithm>

namespace {
void PayDreams() {
    if (ShiftSummaryManager* manager = ShiftSummaryManager::Instance()) manager->ServerPayDreamBonuses();
}

// Players who leave don't have to read it, and players who join do.
Routine PresentSummary() {
    Ref<ShiftSummaryManager> manager = ShiftSummaryManager::Instance();
    if (!manager) co_return;
    manager->ServerPresentSummary();
    co_await Until{
        [manager] { return !manager || manager->TotalPlayers() == 0 || manager->AllPlayersReady(); }};
    if (manager) manager->ServerClearSummary();
}

NightHook s_pay(NightStep::Pay, "ShiftSummaryManager", &PayDreams, 1); // after the sleep fees
NightHook s_present(NightStep::Results, "ShiftSummaryManager", &PresentSummary);
}

// Summing up

void ShiftSummaryManager::ServerBuildSummary() {
    SERVER_ONLY();
    if (_simulating) ServerClearSummary();
    if (_tracking) RecordSample();
    _tracking = false;
    ShiftSummaryData summary;
    summary.day = SaveManager::Today() + 1;
    summary.earnedCents = GetTotalIncome();
    summary.graphMinutes = _sampleClockMinutes;
    SummariseTasks(summary);
    summary.players = PlayerResults();
    AssignAwards(summary.players);
    _builtData = std::move(summary);
    _dreamBonusesPaid = false;
    Publish(*_builtData);
    LogInfo("[ShiftSummary] Built day {}: earned {}", _builtData->day, _builtData->earnedCents);
}

void ShiftSummaryManager::SummariseTasks(ShiftSummaryData& summary) const {
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    if (!tasks) return;
    for (int i = _stepIndexAtShiftStart; i < tasks->StepIndex(); ++i) {
        const WorkOrderStep& step = *tasks->StepAt(i);
        int target = tasks->TargetOfCompleted(i);
        summary.taskRewardCents = Money::Add(summary.taskRewardCents, step.rewardCents);
        if (!step.unlockNameKey.empty())
            summary.newUnlocks.push_back({step.unlockNameKey, !step.unlockCatalogs.empty()});
        summary.tasks.push_back({step.descriptionKey, step.verb, target, target, true});
    }
    if (const WorkOrderStep* step = tasks->CurrentStep()) {
        int target = tasks->StepTarget() > 0 ? tasks->StepTarget() : tasks->TargetFor(*step);
        summary.tasks.push_back({step->descriptionKey, step->verb, tasks->Progress(), target, false});
    }
}

std::vector<ShiftPlayerResult> ShiftSummaryManager::PlayerResults() const {
    std::vector<ShiftPlayerResult> players;
    for (const PlayerController* player : GameManager::GetKnownPlayers()) {
        const ShiftStatistics& shift = GetStatistics(player->steamId);
        ShiftPlayerResult result{.steamId = player->steamId,
                                 .name = player->SyncedName(),
                                 .incomeCents = shift.income,
                                 .spendCents = shift.spend,
                                 .hits = shift.hits,
                                 .productivityPoints = ShiftStatistics::Productivity(shift.work),
                                 .workAmounts = {shift.work.begin(), shift.work.end()},
                                 .productivitySamples = shift.productivitySamples,
                                 .incomeSamples = shift.incomeSamples};
        for (std::vector<int>* samples : {&result.productivitySamples, &result.incomeSamples})
            samples->resize(_sampleClockMinutes.size(), samples->empty() ? 0 : samples->back());
        players.push_back(std::move(result));
    }
    return players;
}

void ShiftSummaryManager::ServerNoteSleepFee(uint64_t player, int cents) {
    SERVER_ONLY();
    if (!_builtData) return;
    for (ShiftPlayerResult& each : _builtData->players)
        if (each.steamId == player) each.sleepFeeCents = cents;
}

// Each egg is worth one percent of what its dreamer earned in the shift.
void ShiftSummaryManager::ServerPayDreamBonuses() {
    SERVER_ONLY();
    DreamEggLedger* ledger = DreamEggLedger::Instance();
    if (!_builtData || std::exchange(_dreamBonusesPaid, true) || !ledger) return;
    for (ShiftPlayerResult& player : _builtData->players) {
        constexpr int ProfessionalInternEggs = 10;
        player.dreamEggs = ledger->TonightCount(player.steamId);
        if (player.dreamEggs >= ProfessionalInternEggs && player.incomeCents <= 0)
            Achievements::ServerGrant(player.steamId, "PROFESSIONAL_INTERN");
        player.dreamBonusCents = RoundToInt(float(player.dreamEggs) / 100 * float(player.incomeCents));
        FinanceManager::Credit(player.steamId, player.dreamBonusCents, "", "Reason_Dream_Bonus");
    }
    ledger->ConsumeTonight();
    Publish(*_builtData);
}

void ShiftSummaryManager::ServerPresentSummary() {
    SERVER_ONLY();
    ServerPayDreamBonuses();
    _readyPlayers.Clear();
    _presented = true;
}

void ShiftSummaryManager::ServerClearSummary() {
    SERVER_ONLY();
    _presented = _simulating = false;
    _builtData.reset();
    _summaryJson = "";
    _readyPlayers.Clear();
}

void ShiftSummaryManager::ServerSimulate(std::string_view mode) {
    SERVER_ONLY();
    if (_builtData) return LogWarning("[ShiftSummary] the night waits for its own results");
    Publish(SimulateShift(mode, SaveManager::Today() + 1, Dice()));
    _simulating = true;
    ServerPresentSummary();
}

void ShiftSummaryManager::Publish(const ShiftSummaryData& summary) { _summaryJson = ToJson(summary); }

// Reading it

void ShiftSummaryManager::OnClientStart() {
    OnReadyChanged.Raise();
    OnSummaryChanged.Raise();
}

void ShiftSummaryManager::OnSummaryJsonChanged() {
    _summary.reset();
    const std::string& json = _summaryJson;
    constexpr int LastDay = 9999; // counting on from it mustn't overflow
    if (!json.empty()) _summary = FromJson<ShiftSummaryData>(json, "shift summary");
    if (_summary) _summary->day = Clamp(_summary->day, 0, LastDay);
    OnSummaryChanged.Raise();
}

int ShiftSummaryManager::TotalPlayers() const { return int(GameManager::GetKnownPlayers().size()); }

int ShiftSummaryManager::ReadyCount() const {
    std::vector<PlayerController*> crew = GameManager::GetKnownPlayers();
    return int(
        std::count_if(crew.begin(), crew.end(), [this](auto* player) { return IsReady(player->steamId); }));
}

bool ShiftSummaryManager::AllPlayersReady() const {
    constexpr double LongestSilence = 8; // seconds; a player whose program has died holds nobody up
    constexpr double LongestWait = 120;  // for everyone else, if nobody is at the host to kick them
    bool hostPlays = NetworkManager::Instance().hostPlays;
    if (!hostPlays && !_readyPlayers.Empty() && Time::Unscaled() > _firstReadyAt + LongestWait) return true;
    auto crew = GameManager::GetKnownPlayers();
    return !crew.empty() && std::ranges::all_of(crew, [&](const PlayerController* player) {
        return IsReady(player->steamId) || (player->Owner() && player->Owner()->SilentFor() > LongestSilence);
    });
}

bool ShiftSummaryManager::IsReady(uint64_t player) const {
    return std::find(_readyPlayers.begin(), _readyPlayers.end(), player) != _readyPlayers.end();
}

bool ShiftSummaryManager::IsLocalPlayerReady() const {
    const Player* player = Player::Local();
    return player && player->playerController && IsReady(player->playerController->steamId);
}

void ShiftSummaryManager::CmdSetReady(Connection& sender, bool ready) {
    const PlayerController* player = PlayerController::Of(&sender);
    uint64_t id = player ? uint64_t(player->steamId) : 0;
    if (!_presented || id == 0 || IsReady(id) == ready) return;
    if (ready && _readyPlayers.Empty()) _firstReadyAt = Time::Unscaled();
    if (ready) return _readyPlayers.Add(id);
    auto found = std::find(_readyPlayers.begin(), _readyPlayers.end(), id);
    _readyPlayers.RemoveAt(size_t(found - _readyPlayers.begin()));
}
