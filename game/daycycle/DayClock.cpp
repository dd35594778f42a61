#include "game/daycycle/DayClock.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"

#include <algorithm>
#include <cfloat>

COMPONENT_CLASS(DayClock) { PRIVATE_FIELDS(wakeHour, realSecondsPerInGameMinute); }

float DayClock::RealSecondsPerInGameMinute() const { return std::max(_realSecondsPerInGameMinute, 1e-4f); }

float DayClock::RealSecondsUntilNextBoundary() const {
    NOT_BUILT("the day's clock");
    return FLT_MAX;
}

std::string DayClock::FormatTime(float /*minutes*/) {
    NOT_BUILT("the day's clock");
    return "";
}

void DayClock::ApplyDayLength(int /*day*/) {
    SERVER_ONLY();
    NOT_BUILT("the day's clock");
}

void DayClock::ResetToWake() {
    SERVER_ONLY();
    NOT_BUILT("the day's clock");
}

void DayClock::SetTime(int /*hour*/, int /*minute*/) {
    SERVER_ONLY();
    NOT_BUILT("the day's clock");
}

void DayClock::Resume() {
    SERVER_ONLY();
    NOT_BUILT("the day's clock");
}

void DayClock::Pause() {
    SERVER_ONLY();
    NOT_BUILT("the day's clock");
}

void DayClock::Freeze() {
    SERVER_ONLY();
    NOT_BUILT("the day's clock");
}

void DayClock::Unfreeze() {
    SERVER_ONLY();
    NOT_BUILT("the day's clock");
}
