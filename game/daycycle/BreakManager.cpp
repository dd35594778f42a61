#include "game/daycycle/BreakManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/render/PostVolume.h"
#include "game/broadcast/PADirector.h"
#include "game/day/GamePause.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/EggClawIntro.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/save/SavePart.h"
#include "game/save/UnsavedDay.h"
#include "game/settings/Settings.h"

COMPONENT_CLASS(BreakManager) {
    PRIVATE_FIELDS(dayClock, quartersAreaCollider, roomCollider, breakSystemEnabled, sleepDuration,
                   debugAlwaysWaitForSleepers, overstayFineAmount, overstayFineInterval, overstayGracePeriod,
                   gasPreRagdollDelay, gasFadeInDuration, alarmLeadTime, sleepImminentFallbackLead,
                   dayStartAnnounceDelay, occupancyCheckInterval, dayStartAnnouncementId,
                   sleepImminentAnnouncementId, sweetDreamsAnnouncementId, wakeUpAnnouncementId,
                   wakeUpChillAnnouncementId, gasVolumeObject, gasVolume, gasSound);
    RPC(RpcStartGasVisual);
    RPC(RpcStartEndingGasVisual);
    RPC(RpcEndGasVisual);
    RPC(RpcShowGameSaved);
}

namespace {
PeerLocal<Event<>> s_dayStart, s_firstShift, s_bedtime, s_nightfall, s_endGame;
PeerLocal<Event<bool>> s_sleepAlarm;
PeerLocal<Event<BreakManager::DayDoor, bool>> s_door;

void RestoreDay() {
    if (BreakManager* day = BreakManager::Instance()) day->ResetToStartOfDay();
}
SavePart s_startOfDay(SaveMember::startOfDay, &RestoreDay);
}

// Questions from other code

DayClock* BreakManager::Clock() { return Instance() ? Instance()->_dayClock.Get() : nullptr; }
bool BreakManager::GasTriggered() { return Instance() && Instance()->_gasTriggered; }

float BreakManager::SecondsUntilGas() {
    if (!Instance() || !IsSleepPhase()) return 0;
    return Max(0, float(Instance()->_gasTriggerNetworkTime - GameTime::Now()));
}

bool BreakManager::IsInQuarters(Vector3 position) {
    const Collider* area = Instance() ? Instance()->_quartersAreaCollider.Get() : nullptr;
    return area && area->GetBounds().Contains(position);
}

Event<bool>& BreakManager::ClientOnSleepAlarm() { return *s_sleepAlarm; }
Event<>& BreakManager::ServerOnDayStart() { return *s_dayStart; }
Event<>& BreakManager::ServerOnFirstShift() { return *s_firstShift; }
Event<>& BreakManager::ServerOnBedtime() { return *s_bedtime; }
Event<>& BreakManager::ServerOnNightfall() { return *s_nightfall; }
Event<>& BreakManager::ServerOnEndGame() { return *s_endGame; }
Event<BreakManager::DayDoor, bool>& BreakManager::ServerOnDoor() { return *s_door; }

// Life cycle

void BreakManager::Awake() {
    Super::Awake();
    *s_instance = this;
    if (!_dayClock) LogError("[BreakManager] _dayClock not assigned");
}

void BreakManager::OnServerStart() {
    const Settings* settings = SettingsManager::Current();
    _chillMode = settings && settings->chillMode == 1;
    if (!_dayClock) return;
    _dayClock->OnBreakStartTime.Add(this, [this] { HandleBreakStartTime(); });
    _dayClock->OnBreakEndTime.Add(this, [this] { HandleBreakEndTime(); });
    _dayClock->OnSleepTime.Add(this, [this] { HandleSleepTime(); });
    _dayClock->ResetToWake();
    StartRoutine(CloseLobby());
}

// Waits until the doors are listening.
Routine BreakManager::CloseLobby() {
    co_await NextFrame{};
    if (_breakSystemEnabled && !DailyTaskManager::TrackUnlocksBreakSomewhere())
        LogError("[BreakManager] break enabled but no work-order step sets Unlocks Break");
    if (_state == State::WaitingForStart) StartWaitingForStart();
}

void BreakManager::Update() {
    if (!IsServer()) return;
    _occupancyCheckTimer -= Time::Delta();
    if (_occupancyCheckTimer > 0) return;
    _occupancyCheckTimer = _occupancyCheckInterval;
    WaitForCrew();
    RefreshBreakRoom();
    if (_state == State::WaitingForExit && _playersInside.empty()) StartWork();
    if (_state == State::Work) LetStragglersOut();
    if (_state == State::Sleep) CheckSleepers();
}

// Without this, a host without a player would carry on alone once all have left, night after night, until the egg has
// healed.
void BreakManager::WaitForCrew() {
    bool isHere = !GameManager::GetAllPlayerControllers().empty();
    _hadCrew |= isHere; // simulated crews have no players
    if (!_hadCrew || !_dayClock) return;
    if (!isHere && _dayClock->Running()) {
        _dayClock->Pause();
        _waitsForCrew = true;
    }
    if (!isHere || !std::exchange(_waitsForCrew, false)) return;
    if (_state != State::WaitingForStart && _state != State::Sleep) _dayClock->Resume();
}

void BreakManager::Announce(const std::string& id) {
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce(id);
}

// The working day

void BreakManager::RefreshDaySchedule() {
    if (_dayClock) _dayClock->ApplyDayLength(SaveManager::Today());
}

void BreakManager::StartWaitingForStart() {
    _state = State::WaitingForStart;
    RefreshDaySchedule();
    _playersInside.clear();
    _gasTriggered = false;
    _forcedSleep = _forcedSleepChargesFee = false;
    ServerOnDoor().Raise(DayDoor::Lobby, false);
    if (_breakSystemEnabled) ServerOnDoor().Raise(DayDoor::BreakRoom, false);
}

void BreakManager::ServerReportLobbyDoor(bool isOpen) {
    SERVER_ONLY();
    BreakManager* day = Instance();
    if (!day) return;
    day->_lobbyOpen = isOpen;
    if (isOpen && day->_state == State::WaitingForStart) day->StartWork();
}

// On a new day, or after the break
void BreakManager::StartWork() {
    bool isNewDay = _state == State::WaitingForStart || _state == State::Sleep;
    if (isNewDay) RefreshDaySchedule();
    _overstay.Stop();
    _state = State::Work;
    _hasStragglers = false;
    CloseBreakRoom();
    if (_dayClock) _dayClock->Resume();
    if (isNewDay) BeginDay();
}

void BreakManager::BeginDay() {
    _forcedSleep = _forcedSleepChargesFee = false;
    SaveManager* save = SaveManager::Instance();
    bool isFirstShift = save && save->CurrentDay() == 0 && !save->HasBaseline();
    float touchdown = isFirstShift ? EggClawIntro::SecondsUntilTouchdown() : 0;
    _eggTouchdownTime = touchdown > 0 ? GameTime::Now() + double(touchdown) : 0;
    if (isFirstShift) ServerOnFirstShift().Raise();
    if (save) save->EnsureBaseline();
    UnsavedDay::ServerBegin();

    if (ShiftSummaryManager* statistics = ShiftSummaryManager::Instance()) statistics->ServerBeginShift();
    if (DailyTaskManager* tasks = DailyTaskManager::Instance()) tasks->ServerBeginShift();
    ServerOnDayStart().Raise();
    _dayStart.Stop();
    _dayStart = StartRoutine(AnnounceDayStart(_dayStartAnnounceDelay + touchdown));
}

Routine BreakManager::AnnounceDayStart(float delay) {
    if (delay > 0) co_await Seconds{delay};
    Announce(_dayStartAnnouncementId);
}

void BreakManager::ServerBeginEndGame() {
    SERVER_ONLY();
    if (_hasEndBegun) return;
    _hasEndBegun = true;
    _overstay.Stop();
    if (_dayClock) _dayClock->Freeze();
    ServerOnEndGame().Raise();
}

// Whatever the old day was about to do must not happen in the loaded one.
void BreakManager::ResetToStartOfDay() {
    SERVER_ONLY();
    for (RoutineHandle* routine : {&_dayStart, &_overstay, &_gas, &_night}) routine->Stop();
    EndBedtime();
    if (_state == State::Sleep) WakeCrew();
    if (ShiftSummaryManager* statistics = ShiftSummaryManager::Instance()) statistics->ServerClearSummary();
    _hasEndBegun = false;
    if (_dayClock) {
        _dayClock->Unfreeze();
        _dayClock->Pause();
        _dayClock->ResetToWake();
    }
    StartWaitingForStart();
}
