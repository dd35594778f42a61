/*
 * Keeps Steam's presence keys in step with the game. A start-up step instantiates the presence
 * prefab, the first component to wake becomes the single instance, and its Update captures a
 * snapshot at each refresh. Crew, group and display values derived from it all pass through Set,
 * which forwards only those that differ from what was last sent.
 */
#include "game/hosting/presence/SteamPresence.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/services/PlayersPlatform.h"
#include "game/hosting/SteamLobby.h"
#include "game/hosting/presence/GamePresence.h"
#include "game/hosting/presence/SteamRichPresenceTokens.h"
#include "game/services/SteamManager.h"

COMPONENT_CLASS(SteamPresence) { PRIVATE_FIELDS(refreshSeconds); }

static StartUp s_make(StartUp::HiddenObjects, "Presence", [] {
    if (GameObject* original = Assets::LoadTemplate("Prefabs/PF_Presence")) Instantiate(*original);
});

void SteamPresence::Awake() {
    // A later instance removes itself, so one object alone owns the record of sent values.
    if (*s_instance) return Destroy(gameObject);
    *s_instance = this;
    gameObject.Persist();
}

void SteamPresence::Update() {
    if (*s_instance != this || Time::Unscaled() < _nextRefresh) return;
    // Set before the checks below, so an attempt that finds Steam or the snapshot not ready also
    // waits a full interval.
    _nextRefresh = Time::Unscaled() + double(_refreshSeconds);
    if (!SteamManager::Initialized()) return;
    GamePresence::Snapshot now = GamePresence::Capture(1);
    if (!now.ready) return;

    using namespace SteamRichPresenceTokens;
    // The crew keys go first because the token chosen for steam_display can include their values.
    for (size_t i = 0; i < std::size(CrewKeys); ++i) Set(CrewKeys[i], now.crew[i]);
    const SteamLobby* lobby = SteamLobby::Instance();
    bool isInLobby = now.inGame && lobby && lobby->currentLobbyID != 0;
    SetGroup(isInLobby ? GroupId(lobby->currentLobbyID) : "", now.players);
    Set("steam_display", !now.inGame         ? MainMenu
                         : now.crewForm == 0 ? Alone
                                             : CrewPrefix + std::to_string(now.crewForm));
}

void SteamPresence::SetGroup(const std::string& group, int players) {
    // A lone player is no group, so both keys are emptied.
    bool isGroup = !group.empty() && players > 1;
    Set("steam_player_group", isGroup ? group : "");
    Set("steam_player_group_size", isGroup ? std::to_string(players) : "");
}

void SteamPresence::Set(const std::string& key, const std::string& value) {
    // A new key starts as an empty string here, so clearing a key that was never set sends
    // nothing.
    std::string& sent = _sent[key];
    if (sent == value) return;
    SteamManager::Platform()->SetPresence(key, value);
    sent = value;
}

std::string SteamPresence::GroupId(uint64_t lobby) {
    // The product wraps at 64 bits. As the factor is odd, different lobbies keep different ids:
    // lobby 1 gives 9e3779b97f4a7c15 and lobby 2 gives 3c6ef372fe94f82a.
    return fmt::format("{:016x}", lobby * 0x9E3779B97F4A7C15);
}
