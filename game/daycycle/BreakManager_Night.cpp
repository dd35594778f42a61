#include "engine/base/Log.h"
#include "engine/effects/FogVolume.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/render/PostVolume.h"
#include "game/broadcast/PADirector.h"
#include "game/day/GamePause.h"
#include "game/day/NightOrder.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/notices/SaveNoticeUI.h"
#include "game/notices/Tips.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/services/Achievements.h"
#include "game/services/Leaderboards.h"

// Steps that belong to the day

namespace {
constexpr double EyelidCloseSeconds = 0.2;

Routine SleepInGas() {
    for (Player* player : GameManager::GetAllPlayerCharacters()) player->ServerSleepGas();
    co_await Seconds{EyelidCloseSeconds};
}

// Listeners end what the day began; the night's later steps see the result one frame later.
Routine CloseDay() {
    BreakManager::ServerOnDoor().Raise(BreakManager::DayDoor::Lobby, false);
    if (DayClock* clock = BreakManager::Clock()) {
        clock->Pause();
        clock->ResetToWake();
    }
    BreakManager::ServerOnNightfall().Raise();
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerClearQueue("the night");
    co_await NextFrame{};
}

// The file is written while the crew reads its results.
Routine SaveDay() {
    Ref<SaveManager> save = SaveManager::Instance();
    co_await Until{[save] { return !save || !save->IsSaving(); }}; // the save of the first day
    if (Day::HasEndBegun())
        LogError("[BreakManager] night ran after ending began, checkpoint skipped");
    else if (save)
        save->SaveCheckpoint();
    Achievements::ServerAddStatCrew("SHIFTS_WORKED", 1);
    Leaderboards::ServerSyncLifetimeCrew();
}

NightHook s_sleep(NightStep::FallAsleep, "BreakManager", &SleepInGas);
NightHook s_close(NightStep::CloseDay, "BreakManager", &CloseDay, 100);
NightHook s_save(NightStep::Save, "BreakManager", &SaveDay);
NightHook s_wake(NightStep::WakeUp, "BreakManager", [] { return BreakManager::Instance()->Morning(); });
}

// Going to bed

bool BreakManager::AllPlayersAsleep() {
    std::vector<PlayerController*> crew = GameManager::GetAllPlayerControllers();
    return !crew.empty() && std::all_of(crew.begin(), crew.end(), [](PlayerController* controller) {
        return controller->player && controller->player->IsAsleep();
    });
}

void BreakManager::HandleSleepTime() {
    if (_hasEndBegun || _state == State::Sleep) return;
    _chillMode ? ChillNight() : StartSleep(_sleepDuration);
}

void BreakManager::StartSleep(float gasDelay) {
    _overstay.Stop();
    _state = State::Sleep;
    _gasTriggered = false;
    _gasTriggerNetworkTime = GameTime::Now() + double(gasDelay);
    ServerOnBedtime().Raise();
    if (!_forcedSleep) Announce("GetToBed");
    _gas.Stop();
    _gas = StartRoutine(WaitForGas());
}

// Everyone falls asleep where they are, except for those in bed.
void BreakManager::ChillNight() {
    _forcedSleep = true;
    _forcedSleepChargesFee = false;
    StartSleep(0);
    for (Player* player : GameManager::GetAllPlayerCharacters())
        if (!player->IsSleepingInBed()) player->ServerSleepInBed(player->WorldPosition(), 0, false);
}

void BreakManager::ServerForceSleep(float secondsUntilGas, bool chargeSleepAidFee) {
    SERVER_ONLY();
    if (_hasEndBegun || _state == State::Sleep) return;
    _forcedSleep = true;
    _forcedSleepChargesFee = chargeSleepAidFee;
    StartSleep(Max(0, secondsUntilGas));
}

bool BreakManager::ServerChargesSleepAid() const {
    return !_chillMode && (!_forcedSleep || _forcedSleepChargesFee);
}

Routine BreakManager::WaitForGas() {
    co_await Seconds{SecondsUntilGas()};
    TriggerGas();
}

void BreakManager::CheckSleepers() {
    if (_gasTriggered) return;
    bool allAsleep = AllPlayersAsleep();
    if (allAsleep && !_debugAlwaysWaitForSleepers) return TriggerGas();
    if (_forcedSleep || allAsleep) return;

    PADirector* announcer = PADirector::Instance();
    float lead = announcer ? announcer->ServerEstimateSeconds(_sleepImminentAnnouncementId) : 0;
    if (!_sleepImminentSaid && SecondsUntilGas() <= (lead > 0 ? lead : _sleepImminentFallbackLead)) {
        _sleepImminentSaid = true;
        Announce(_sleepImminentAnnouncementId);
    }
    if (SecondsUntilGas() <= _alarmLeadTime) _sleepAlarmOn = true;
}

// Night

void BreakManager::TriggerGas() {
    if (_gasTriggered) return;
    _gasTriggered = true;
    if (ShiftSummaryManager* statistics = ShiftSummaryManager::Instance()) statistics->ServerBuildSummary();
    _night = StartRoutine(Night());
    _gas.Stop(); // this may itself be running inside it
}

Routine BreakManager::Night() {
    bool anyoneAwake = !AllPlayersAsleep();
    if (_sleepImminentSaid)
        Announce(_sweetDreamsAnnouncementId); // replaces what was being said
    else if (PADirector* announcer = PADirector::Instance())
        announcer->ServerStopSpeaking(); // sleepers aren't told to go to bed
    if (anyoneAwake && !_chillMode) {
        Send<&BreakManager::RpcStartGasVisual>();
        co_await Seconds{_gasPreRagdollDelay};
    }
    EndBedtime();
    co_await NightHook::RunAll();
    StartNextDay();
}

Routine BreakManager::Morning() {
    if (float recovery = WakeCrew(); recovery > 0) co_await Seconds{recovery};
    Announce(_chillMode ? _wakeUpChillAnnouncementId : _wakeUpAnnouncementId);
    if (!_hasEndBegun) StartRoutine(TellOfSave());
}

void BreakManager::EndBedtime() { _sleepAlarmOn = _sleepImminentSaid = false; }

// Returns the time that the slowest player needs to stand up.
float BreakManager::WakeCrew() {
    Send<&BreakManager::RpcEndGasVisual>();
    float recovery = 0;
    for (Player* player : GameManager::GetAllPlayerCharacters()) {
        player->ServerWakeUp();
        recovery = Max(recovery, player->wakeRecoveryDelay);
    }
    return recovery;
}

Routine BreakManager::TellOfSave() {
    Ref<SaveManager> save = SaveManager::Instance();
    co_await Until{[save] { return !save || !save->IsSaving(); }};
    if (!save || !SaveSlots::KeepsFiles()) co_return;
    if (save->HasSaved())
        Send<&BreakManager::RpcShowGameSaved>();
    else
        Tips::ShowUnremembered("Tip_SaveFailed"); // only the host can do something about it
}

void BreakManager::RpcShowGameSaved() {
    SaveNoticeUI::Show();
    if (IsServer()) Tips::Show("Tip_GameSaves"); // the world is the host's
}

// Players who woke up elsewhere don't have to wait for the lobby's door.
void BreakManager::StartNextDay() {
    if (_dayClock && !_hasEndBegun) { // developers may have set the clock during the night
        _dayClock->Pause();
        _dayClock->ResetToWake();
    }
    std::vector<Player*> crew = GameManager::GetAllPlayerCharacters();
    bool allInQuarters = !crew.empty() && std::all_of(crew.begin(), crew.end(), [](Player* player) {
        return IsInQuarters(player->WorldPosition());
    });
    if (allInQuarters) {
        StartWaitingForStart();
        if (_lobbyOpen) StartWork(); // somebody is standing in the doorway
    } else {
        ServerOnDoor().Raise(DayDoor::Lobby, true);
        if (_state == State::Sleep) StartWork();
    }
}

// The last scene

void BreakManager::ServerStartEndingGas(float fadeSeconds) {
    SERVER_ONLY();
    _sleepAlarmOn = true;
    Send<&BreakManager::RpcStartEndingGasVisual>(fadeSeconds);
}

void BreakManager::ServerEndingPassOut() {
    SERVER_ONLY();
    for (Player* player : GameManager::GetAllPlayerCharacters()) player->ServerSleepGas();
    _sleepAlarmOn = false;
}

// The gas, on every peer

void BreakManager::ShowGas(float fadeSeconds) {
    SoundFX::Play(_gasSound);
    if (!_gasVolumeObject) return;
    _gasVolumeObject->SetActive(true);
    if (!_gasVolume) return;
    CancelTweens(*_gasVolumeObject);
    StartTween(*_gasVolumeObject, 0.0f, 1.0f, fadeSeconds,
               [volume = _gasVolume, mists = _gasVolumeObject->GetAllInChildren<FogVolume>()](float weight) {
                   volume->weight = weight;
                   for (FogVolume* mist : mists) mist->color.a = weight;
               },
               {.ease = Ease::InOutQuad});
}

void BreakManager::EndGasVisual() {
    if (!_gasVolumeObject) return;
    CancelTweens(*_gasVolumeObject);
    _gasVolumeObject->SetActive(false);
}
