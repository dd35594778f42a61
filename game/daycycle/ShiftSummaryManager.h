// How much each player did this shift and in the whole run: income, spending, hits, and work of each kind. The server
// counts; everything that is work gets reported here. At night it sums up the shift for the crew to read.
//
//     ShiftSummaryManager::ServerReportWork(Identity(), WorkCategory::Scaffold, 1);
//
//     ShiftSummaryManager.cpp          counting
//     ShiftSummaryManager_Summary.cpp  the night's summary, and who has read it
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"
#include "game/daycycle/ShiftStatistics.h"
#include "game/daycycle/ShiftSummaryData.h"

#include <optional>

class ShiftSummaryManager : public NetworkComponent, public Singleton<ShiftSummaryManager> {
    COMPONENT(ShiftSummaryManager, NetworkComponent);

public:
    // On the server. The worker is given as a player's id, a client, or an object: a player, its character, or
    // something that belongs to one. Nothing counts between shifts.
    static void ServerReportWork(uint64_t player, WorkCategory category, float amount);
    static void ServerReportWork(const Connection* worker, WorkCategory category, float amount);
    static void ServerReportWork(const NetworkIdentity* worker, WorkCategory category, float amount);
    static void ServerReportHit(uint64_t player);
    static void ServerReportHit(const Connection* worker);
    static void ServerReportShopSpend(uint64_t player, int cents);
    void ServerBeginShift();
    const ShiftStatistics& GetStatistics(uint64_t player) const; // in this shift
    int GetTotalIncome() const;
    ShiftStatistics::Work GetLifetimeWork(uint64_t player) const; // in this world

    // On any peer
    static float GetActivity(uint64_t player); // 0 to 1: how busy the player is right now
    int HudDay() const { return _currentDay; }
    int HudEarnedCents() const { return _shiftEarnedCents; }

    // The night, on the server
    void ServerBuildSummary();                           // nothing counts from now on
    void ServerNoteSleepFee(uint64_t player, int cents); // before the bonuses
    void ServerPayDreamBonuses();
    void ServerPresentSummary();
    void ServerClearSummary();
    bool AllPlayersReady() const;
    void ServerSimulate(std::string_view mode); // for developers, see ShiftSimulation.h

    // The summary, on any peer. Players whose id isn't known yet don't count.
    const ShiftSummaryData* CurrentSummary() const { return _summary ? &*_summary : nullptr; }
    bool IsPresented() const { return _presented; }
    int TotalPlayers() const;
    int ReadyCount() const;
    bool IsLocalPlayerReady() const;
    void SetLocalReady(bool ready) { Send<&ShiftSummaryManager::CmdSetReady>(ready); }
    Event<> OnSummaryChanged, OnPresentedFlagChanged, OnReadyChanged;

    ShiftSummarySaveData GetSaveData() const;
    void LoadSaveData(const ShiftSummarySaveData& data);

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnClientStart() override;
    void Update() override;

private:
    void CountIncome(uint64_t player, int cents, const std::string& reason);
    void RecordSample();
    void StepActivity();
    void Publish(const ShiftSummaryData& summary);
    std::vector<ShiftPlayerResult> PlayerResults() const;
    void SummariseTasks(ShiftSummaryData& summary) const;
    bool IsReady(uint64_t player) const;
    void OnSummaryJsonChanged();
    void RaisePresented() { OnPresentedFlagChanged.Raise(); }
    void RaiseReady() { OnReadyChanged.Raise(); }
    void CmdSetReady(Connection& sender, bool ready);

    // Set in the scene
    float _sampleIntervalMinutes = 15; // on the game's clock
    float _activityHalfLife = 15;      // seconds

    Sync<std::string> _summaryJson{this, &ShiftSummaryManager::OnSummaryJsonChanged};
    Sync<bool> _presented{this, &ShiftSummaryManager::RaisePresented};
    Sync<int> _currentDay{this}, _shiftEarnedCents{this};
    SyncMap<uint64_t, uint8_t> _activity{this}; // in percent
    SyncList<uint64_t> _readyPlayers{this, &ShiftSummaryManager::RaiseReady};
    std::optional<ShiftSummaryData> _summary; // parsed from the synchronised text

    // On the server
    bool _tracking = false;
    OrderedMap<uint64_t, ShiftStatistics> _shift;
    OrderedMap<uint64_t, ShiftStatistics::Work> _lifetimeWork;
    std::vector<float> _sampleClockMinutes;
    int _stepIndexAtShiftStart = 0;
    OrderedMap<uint64_t, float> _activityPoints;
    double _nextActivityPublish = 0;
    std::optional<ShiftSummaryData> _builtData;
    bool _dreamBonusesPaid = false;
    double _firstReadyAt = 0;
    bool _simulating = false;
};
