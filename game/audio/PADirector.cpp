#include "game/audio/PADirector.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"

#include <limits>

COMPONENT_CLASS(PADirector) {}

PADirector* PADirector::Instance() { return GameObject::Find<PADirector>(); }

void PADirector::ServerAnnounce(const std::string&, const std::string&, bool, OnSpoken onSpoken) {
    NOT_BUILT("announcements");
    if (onSpoken) onSpoken(false);
}

void PADirector::ServerAnnounceOnce(const std::string& id) {
    if (PADirector* announcer = Instance()) announcer->ServerAnnounce(id);
}

void PADirector::ServerClearQueue(const std::string&) {}

float PADirector::ServerEstimateSeconds(const std::string&) const { return 0; }

float PADirector::ServerQuietSeconds() const { return std::numeric_limits<float>::infinity(); }

int PADirector::ServerPendingCount() const { return 0; }
