#include "game/daycycle/DayClock.h"

#include "engine/base/Log.h"
#include "engine/math/Scalar.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Time.h"

#include <algorithm>
#include <cfloat>

COMPONENT_CLASS(DayClock) {
    PRIVATE_FIELDS(wakeHour, breakStartHour, breakEndHour, variableDayLength, firstDaySleepHour, maxSleepHour,
                   realSecondsPerInGameMinute);
}

namespace {
constexpr int MinutesOfDay = 24 * 60;
int Wrap(int minutes) { return (minutes % MinutesOfDay + MinutesOfDay) % MinutesOfDay; }
}

float DayClock::RealSecondsPerInGameMinute() const { return Max(_realSecondsPerInGameMinute, 1e-4f); }

float DayClock::RealSecondsUntilNextBoundary() const {
    float nearest = FLT_MAX;
    if (!_running) return nearest;
    for (int hour : {_breakStartHour, _breakEndHour, int(_sleepHour)}) {
        float minutes = float(hour * 60) - _inGameMinutes;
        if (minutes > 0) nearest = Min(nearest, minutes * RealSecondsPerInGameMinute());
    }
    return nearest;
}

std::string DayClock::FormatTime(float minutes) {
    int minute = Wrap(FloorToInt(minutes));
    return fmt::format("{:02}:{:02}", minute / 60, minute % 60);
}

void DayClock::Update() {
    if (!IsServer() || !_running) return;
    float before = _inGameMinutes;
    _inGameMinutes = before + Time::Delta() / RealSecondsPerInGameMinute();
    RaiseBoundaries(before);
    RaiseHour(before);
}

// The clock is read again for each event, as a listener may have changed it.
void DayClock::RaiseBoundaries(float oldMinutes) {
    auto isCrossed = [&](int hour) {
        return oldMinutes < float(hour * 60) && float(hour * 60) <= _inGameMinutes;
    };
    if (isCrossed(_breakStartHour)) OnBreakStartTime.Raise();
    if (isCrossed(_breakEndHour)) OnBreakEndTime.Raise();
    if (isCrossed(_sleepHour)) OnSleepTime.Raise();
}

void DayClock::RaiseHour(float oldMinutes) {
    int hour = FloorToInt(_inGameMinutes / 60);
    if (hour > FloorToInt(oldMinutes / 60)) OnHour.Raise(Wrap(hour * 60) / 60);
}

void DayClock::ApplyDayLength(int day) {
    SERVER_ONLY();
    int hour =
        _variableDayLength ? std::min(_firstDaySleepHour + std::max(day, 0), _maxSleepHour) : _maxSleepHour;
    if (_wakeHour >= hour) {
        LogError("[DayClock] Day {} would end at {}:00, at or before wake hour {}:00", day, hour, _wakeHour);
        hour = _wakeHour + 1;
    }
    _sleepHour = hour;
}

void DayClock::ResetToWake() {
    SERVER_ONLY();
    _inGameMinutes = float(_wakeHour * 60);
}

void DayClock::SetTime(int hour, int minute) {
    SERVER_ONLY();
    float before = _inGameMinutes;
    _inGameMinutes = float(Wrap(hour * 60 + minute));
    if (_inGameMinutes <= before) return;
    RaiseBoundaries(before);
    RaiseHour(before);
}

void DayClock::Resume() {
    SERVER_ONLY();
    if (_frozen || _running) return;
    _running = true;
    OnResumed.Raise();
}

void DayClock::Pause() {
    SERVER_ONLY();
    _running = false;
}

void DayClock::Freeze() {
    SERVER_ONLY();
    if (_frozen) return;
    _frozen = true;
    Pause();
    LogInfo("[DayClock] Frozen at {}", FormatTime(_inGameMinutes));
}

void DayClock::Unfreeze() {
    SERVER_ONLY();
    _frozen = false;
}
