/*
 * Passes the client's sleep alarm event on to the LabAlarm on the same object, which is required
 * because the handler uses it unchecked.
 */
#include "game/facility/SleepAlarm.h"

#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/facility/LabAlarm.h"

COMPONENT_CLASS(SleepAlarm) { type.Requires<LabAlarm>(); }

void SleepAlarm::Awake() {
    BreakManager::ClientOnSleepAlarm().Add(this, [alarm = gameObject.Get<LabAlarm>()](bool sounds) {
        if (sounds)
            alarm->Begin();
        else
            alarm->End();
    });
}
