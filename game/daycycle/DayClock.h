// The facility's clock: game minutes since midnight, counted by the host and known to every peer. It runs during a
// shift.
//
//     DayClock* clock = BreakManager::Clock();
//     clock->OnHour.Add(this, [this](int hour) { Strike(hour); });
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"

#include <string>

class DayClock : public NetworkComponent {
    COMPONENT(DayClock, NetworkComponent);

public:
    int WakeHour() const { return _wakeHour; }
    int SleepHour() const { return _sleepHour; } // today's
    bool Running() const { return _running; }
    bool Frozen() const { return _frozen; } // for good, as the run's ending has begun
    float InGameMinutes() const { return _inGameMinutes; }
    float RealSecondsPerInGameMinute() const;
    float RealSecondsUntilNextBoundary() const;   // the break, its end, or bedtime; FLT_MAX if there is none ahead
    static std::string FormatTime(float minutes); // "07:30"

    // On the host
    void ApplyDayLength(int day);
    void ResetToWake();
    void SetTime(int hour, int minute); // moving forward raises the events in between
    void Resume();
    void Pause();
    void Freeze();
    void Unfreeze();
    Event<> OnBreakStartTime, OnBreakEndTime, OnSleepTime, OnResumed;
    Event<int> OnHour; // 0 to 23

protected:
    void Update() override;

private:
    void RaiseBoundaries(float oldMinutes);
    void RaiseHour(float oldMinutes);

    // Set in the scene
    int _wakeHour = 6, _breakStartHour = 12, _breakEndHour = 14;
    bool _variableDayLength = false; // the first days are shorter
    int _firstDaySleepHour = 12, _maxSleepHour = 20;
    float _realSecondsPerInGameMinute = 2;

    Sync<float> _inGameMinutes{this};
    Sync<bool> _running{this};
    Sync<int> _sleepHour{this, 20};
    bool _frozen = false;
};
