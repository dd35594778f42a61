// Leads the crew through the phases of a day: they open the lobby's door and work, can take a break at noon, and go to
// bed when the bell rings, or the gas finds them. What all peers know about it is in Day.
//
//     if (BreakManager::IsSleepPhase()) return; // nobody strikes the yolk at night
//
//     BreakManager.cpp        the day, from the lobby's door to the bell
//     BreakManager_Break.cpp  the midday break, and players who stay too long
//     BreakManager_Night.cpp  beds and gas; the night's steps are in NightOrder.h
//
// Doors, alarms and lamps are in folders above this one, so they listen to events.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/audio/SoundFX.h"
#include "game/day/Day.h"

class Collider;
class DayClock;
class PlayerController;
class PostVolume;

class BreakManager : public Day, public Singleton<BreakManager> {
    COMPONENT(BreakManager, Day);

public:
    static DayClock* Clock(); // null in scenes without a day

    // On any peer
    static bool GasTriggered(); // stays true after the night, so check the phase too
    static float SecondsUntilGas();
    static bool IsInQuarters(Vector3 position);
    static bool OverstaysBreak(Vector3 position);    // players there now are fined, or about to be
    static bool IsInShutBreakRoom(Vector3 position); // on the server: nobody can get there before noon
    static Event<bool>& ClientOnSleepAlarm();        // starts or stops

    // On the host
    static bool AllPlayersAsleep();
    static bool BreakUnlocked();
    static Event<>& ServerOnDayStart();   // each new day's work begins
    static Event<>& ServerOnFirstShift(); // of a new world
    static Event<>& ServerOnBedtime();    // the bell rings: whatever is running in the facility ends
    static Event<>& ServerOnNightfall();  // once a night, when everyone is asleep
    void ServerForceSleep(float secondsUntilGas, bool chargeSleepAidFee);
    bool ServerChargesSleepAid() const; // players who don't find a bed tonight
    void ServerBeginEndGame();          // the clock stops for good, and nobody goes to bed
    static Event<>& ServerOnEndGame();
    void ResetToStartOfDay(); // after each time a world is loaded
    Routine Morning();        // the night's last step

    // The gas of the last scene, from which nobody wakes
    void ServerStartEndingGas(float fadeSeconds);
    void ServerEndingPassOut();
    void EndGasVisual(); // on this peer
    float GasFadeInDuration() const { return _gasFadeInDuration; }
    float GasPreRagdollDelay() const { return _gasPreRagdollDelay; }

    // The day's doors follow these events, or refuse. The lobby's door reports whether it is open: its opening starts
    // the day.
    enum class DayDoor { Lobby, BreakRoom };
    static Event<DayDoor, bool>& ServerOnDoor(); // true to open, false to close
    static void ServerReportLobbyDoor(bool isOpen);

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnServerReload() override { ResetToStartOfDay(); } // a night must not continue during it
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
    void TriggerGas();
    Routine Night();
    void EndBedtime();
    float WakeCrew();
    Routine TellOfSave();
    void StartNextDay();
    void OnSleepAlarmChanged() { ClientOnSleepAlarm().Raise(_sleepAlarmOn); }
    void RpcStartGasVisual() { ShowGas(_gasFadeInDuration); }
    void RpcStartEndingGasVisual(float fadeSeconds) { ShowGas(fadeSeconds); }
    void ShowGas(float fadeSeconds);
    void RpcEndGasVisual() { EndGasVisual(); }
    void RpcShowGameSaved();

    // Set in the scene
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
    Sync<bool> _sleepAlarmOn{this, &BreakManager::OnSleepAlarmChanged};

    // On the host
    bool _lobbyOpen = false;
    std::vector<Ref<PlayerController>> _playersInside; // the break room
    bool _hasStragglers = false;                       // its door is open during work, for them
    float _occupancyCheckTimer = 0;
    bool _hadCrew = false,
         _waitsForCrew = false; // all have left; the clock stands still until somebody comes
    bool _forcedSleep = false, _forcedSleepChargesFee = false;
    bool _sleepImminentSaid = false;
    RoutineHandle _dayStart, _overstay, _gas, _night;
};
