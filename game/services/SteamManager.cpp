#include "game/services/SteamManager.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/services/PlayersPlatform.h"

COMPONENT_CLASS(SteamManager) {}

namespace {
struct State {
    Ref<SteamManager> instance;
    PlayersPlatform* platform = nullptr;
    bool wasAsked = false, everInitialized = false;
};
PeerLocal<State> s_state;
}

SteamManager& SteamManager::Instance() {
    if (!s_state->instance) GameObject::Create("SteamManager").Add<SteamManager>();
    return *s_state->instance;
}

// Asking while the program ends doesn't create a new one.
PlayersPlatform* SteamManager::Platform() {
    if (!std::exchange(s_state->wasAsked, true) && !s_state->platform) Instance();
    return s_state->platform;
}

void SteamManager::SetPlatform(PlayersPlatform* platform) {
    s_state->wasAsked = true;
    s_state->platform = platform;
}

void SteamManager::Awake() {
    if (s_state->instance) return Destroy(gameObject);
    s_state->instance = this;
    s_state->wasAsked = true;
    if (s_state->everInitialized) return LogError("SteamAPI initialized twice");
    gameObject.Persist();
    PlayersPlatform& platform = PlayersPlatform::Current();
    if (platform.Start()) {
        s_state->platform = &platform;
        s_state->everInitialized = true;
    } else {
        LogInfo(
            "[SteamManager] Steam does not run here. You can play alone and on the local network; friends' "
            "games, achievements and leaderboards are unavailable.");
    }
}

void SteamManager::Update() {
    if (s_state->platform) s_state->platform->Pump();
}

void SteamManager::OnDestroy() {
    if (s_state->instance != this) return;
    if (PlayersPlatform* platform = std::exchange(s_state->platform, nullptr)) platform->Stop();
}
