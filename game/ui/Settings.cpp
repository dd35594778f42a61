/*
 * Lists holidayTheme as the described field of the settings record.
 */
#include "game/ui/Settings.h"

#include "engine/base/Log.h"

DESCRIBE_RECORD(Settings, holidayTheme)

const Settings* SettingsManager::Current() {
    NOT_BUILT("settings");
    return nullptr;
}
