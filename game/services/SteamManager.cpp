/*
 * Keeps one platform for each peer and hands it to whoever calls Platform(). The first such call
 * creates the component, whose Awake starts the platform; Update then pumps it, and OnDestroy
 * stops it. The pointer is set only by a successful start or by SetPlatform, so callers must be
 * ready for null.
 */
#include "game/services/SteamManager.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/services/PlayersPlatform.h"

COMPONENT_CLASS(SteamManager) {}

namespace {
struct Steam {
    Ref<SteamManager> instance;
    PlayersPlatform* platform = nullptr;
    bool wasAsked = false, everInitialized = false;
};
PeerLocal<Steam> s_steam;
}

SteamManager& SteamManager::Instance() {
    if (!s_steam->instance) GameObject::Create("SteamManager").Add<SteamManager>();
    return *s_steam->instance;
}

// Asking while the program ends doesn't create a new one.
PlayersPlatform* SteamManager::Platform() {
    // The flag is set before Instance() runs, so at most one call creates the manager here. Later
    // calls return the pointer as it is.
    if (!std::exchange(s_steam->wasAsked, true) && !s_steam->platform) Instance();
    return s_steam->platform;
}

void SteamManager::SetPlatform(PlayersPlatform* platform) {
    s_steam->wasAsked = true;
    s_steam->platform = platform;
}

void SteamManager::Awake() {
    if (s_steam->instance) return Destroy(gameObject);
    s_steam->instance = this;
    s_steam->wasAsked = true;
    if (s_steam->everInitialized) return LogError("SteamAPI initialized twice");
    gameObject.Persist();
    PlayersPlatform& platform = PlayersPlatform::Current();
    if (platform.Start()) {
        s_steam->platform = &platform;
        s_steam->everInitialized = true;
    } else {
        LogInfo(
            "[SteamManager] Steam does not run here. You can play alone and on the local network; friends' "
            "games, achievements and leaderboards are unavailable.");
    }
}

void SteamManager::Update() {
    if (s_steam->platform) s_steam->platform->Pump();
}

void SteamManager::OnDestroy() {
    // A duplicate that Awake turned away must not stop the first one's platform.
    if (s_steam->instance != this) return;
    // Cleared before Stop, so whoever asks meanwhile already gets null.
    if (PlayersPlatform* platform = std::exchange(s_steam->platform, nullptr)) platform->Stop();
}
