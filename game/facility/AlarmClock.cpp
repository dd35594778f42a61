#include "game/facility/AlarmClock.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"

COMPONENT_CLASS(AlarmClock) { FIELDS(display); }

void AlarmClock::Awake() {
    if (!display) LogError("[AlarmClock] '{}' has no Display", gameObject.name);
}

void AlarmClock::Update() {
    DayClock* clock = BreakManager::Clock();
    if (!display || !clock) return;
    int minute = FloorToInt(clock->InGameMinutes());
    if (std::exchange(_shownMinute, minute) != minute)
        display->text = DayClock::FormatTime(clock->InGameMinutes());
}
