/*
 * Looks both addresses up in the current peer's preferences at each call; a missing one is an
 * empty string.
 */
#include "game/devtools/PlaytestConfig.h"

#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"

static std::string Read(const char* name) {
    const std::string* url = Peer::Current().GetPreferences().Find(name);
    return url ? *url : "";
}

std::string PlaytestConfig::EndpointUrl() { return Read(EndpointKey); }

std::string PlaytestConfig::DashboardUrl() { return Read(DashboardKey); }
