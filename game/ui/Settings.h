// The user's settings. Switches hold 1 or 0.
#pragma once

#include "engine/data/Type.h"

struct Settings {
    int holidayTheme = 1;
    RECORD(Settings);
};

class SettingsManager {
public:
    static const Settings* Current(); // none before the settings are loaded
};
