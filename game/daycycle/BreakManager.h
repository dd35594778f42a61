// Leads through the phases of a day: the crew opens the lobby's door and works, may take a break at noon, and
// goes to bed when the bell rings, or the gas finds it. What all peers know of it stands in Day.
//
//     if (BreakManager::IsSleepPhase()) return; // nobody strikes the yolk at night
//
//     BreakManager.cpp        the day, from the lobby's door to the bell
//     BreakManager_Break.cpp  the midday break, and who stays too long
//     BreakManager_Night.cpp  beds and gas; the night's steps stand in NightOrder.h
//
// Doors, alarms and lamps stand above this folder: they listen.
#pragma once

#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/day/Day.h"

class Collider;
class DayClock;
class PlayerController;
class PostVolume;

class BreakManager : public Day {
    COMPONENT(BreakManager, Day);

public:
    static BreakManager* Instance();
    static DayClock* Clock(); // none in scenes without a day

    // On any peer.
    static bool GasTriggered(); // stays true after the night: ask for the phase too
    static float SecondsUntilGas();
    static bool IsInQuarters(Vector3 position);
    static bool OverstaysBreak(Vector3 position); // whoever is there now will be fined, or is
    static Event<bool>& ClientOnSleepAlarm();     // shall sound, or end

    // On the host.
    static bool AllPlayersAsleep();
    static bool BreakUnlocked();
    static Event<>& ServerOnDayStart();   // each new day's work begins
    static Event<>& ServerOnFirstShift(); // of a new world
    static Event<>& ServerOnBedtime();    // the bell rings: what runs in the facility comes to its end
    static Event<>& ServerOnNightfall();  // once a night, when all sleep
    void ServerForceSleep(float secondsUntilGas, bool chargeSleepAidFee);
    bool ServerChargesSleepAid() const; // those who don't find a bed tonight
    void ServerBeginEndGame();          // the clock stands still from now on, and nobody goes to bed
    static Event<>& ServerOnEndGame();
    void ResetToStartOfDay(); // after each load of a world
    Routine Morning();        // the night's last step

    // The gas of the last scene, which nobody wakes from.
    void ServerStartEndingGas(float fadeSeconds);
    void ServerEndingPassOut();
    void EndGasVisual(); // on this peer
    float GasFadeInDuration() const { return _gasFadeInDuration; }
    float GasPreRagdollDelay() const { return _gasPreRagdollDelay; }

    // The doors of the day do as they are told, or refuse. The lobby's tells how it stands: its opening begins
    // the day.
    enum class DayDoor { Lobby, BreakRoom };
    static Event<DayDoor, bool>& ServerOnDoor(); // shall open, or close
    static void ServerReportLobbyDoor(bool isOpen);

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnServerReload() override { ResetToStartOfDay(); } // a night must not go on meanwhile
    void Update() override;

private:
    static void Announce(const std::string& id);

    Routine CloseLobby();
    void WaitForCrew();
    void RefreshDaySchedule();
    void StartWaitingForStart();
    void StartWork();
    void BeginDay();
    Routine AnnounceDayStart(float delay);

    void HandleBreakStartTime();
    void HandleBreakEndTime();
    void RefreshBreakRoom();
    void LetStragglersOut();
    void CloseBreakRoom();
    Routine FineOverstay();

    void HandleSleepTime();
    void StartSleep(float gasDelay);
    void ChillNight();
    Routine WaitForGas();
    void CheckSleepers();
    void SetSleepAlarm(bool on);
    void TriggerGas();
    Routine Night();
    void EndBedtime();
    float WakeCrew();
    Routine TellOfSave();
    void StartNextDay();
    void RpcSetSleepAlarm(bool on);
    void RpcStartGasVisual() { ShowGas(_gasFadeInDuration); }
    void RpcStartEndingGasVisual(float fadeSeconds) { ShowGas(fadeSeconds); }
    void ShowGas(float fadeSeconds);
    void RpcEndGasVisual() { EndGasVisual(); }
    void RpcShowGameSaved();

    // Set in the scene.
    Ref<DayClock> _dayClock;
    Ref<Collider> _quartersAreaCollider, _roomCollider; // the latter: the break room
    bool _breakSystemEnabled = false;
    float _sleepDuration = 30; // from the bell to the gas
    bool _debugAlwaysWaitForSleepers = false;
    int _overstayFineAmount = 1000;
    float _overstayFineInterval = 5, _overstayGracePeriod = 10;
    float _gasPreRagdollDelay = 3, _gasFadeInDuration = 0.6f;
    float _alarmLeadTime = 10, _sleepImminentFallbackLead = 15; // before the gas
    float _dayStartAnnounceDelay = 4;
    float _occupancyCheckInterval = 0.25f;
    std::string _dayStartAnnouncementId = "DayStart", _sleepImminentAnnouncementId = "SleepImminent",
                _sweetDreamsAnnouncementId = "SweetDreams", _wakeUpAnnouncementId = "WakeUp",
                _wakeUpChillAnnouncementId = "WakeUpChill";
    Ref<GameObject> _gasVolumeObject;
    Ref<PostVolume> _gasVolume;
    Sound _gasSound;

    Sync<double> _gasTriggerNetworkTime{this}; // in GameTime
    Sync<bool> _gasTriggered{this};

    // On the host.
    bool _lobbyOpen = false;
    std::vector<Ref<PlayerController>> _playersInside; // the break room
    bool _hasStragglers = false;                       // its door is open at work, for them
    float _occupancyCheckTimer = 0;
    bool _hadCrew = false, _waitsForCrew = false; // who left; the clock stands still meanwhile
    bool _forcedSleep = false, _forcedSleepChargesFee = false;
    bool _sleepImminentSaid = false, _sleepAlarmOn = false;
    RoutineHandle _dayStart, _overstay, _gas, _night;
};
