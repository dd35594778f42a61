// While a peer hosts, the lobby's data describes the session to others, and the platform itself enforces how many can
// join, and who.
#include "engine/data/Format.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"
#include "game/daycycle/GameEndController.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/services/SteamManager.h"
#include "game/session/SessionState.h"
#include "game/settings/Settings.h"

#include <algorithm>

// Progress stays below 1 until the scene has finished loading.
static bool IsLoadingScene() { return Scenes::LoadProgress() < 1; }

// Clamped at both ends: a heartbeat that seems to come from the future has age 0, and a negative
// one counts as time 0. With "alive" at 1000 and a server time of 1095 the age is 95, which is
// stale.
int64_t SteamLobby::HeartbeatAge(uint64_t lobby) {
    PlayersPlatform* steam = SteamManager::Platform();
    std::optional<int64_t> last;
    if (steam) last = Parse<int64_t>(steam->LobbyData(lobby, "alive"));
    return last ? std::max<int64_t>(0, steam->ServerTime() - std::max<int64_t>(*last, 0)) : -1;
}

// Runs until this lobby is no longer the current one or Steam is gone. Heartbeats wait until the
// server is active and the scene is loaded; after that they follow about every 10 seconds, so
// several can be missed before the 90 seconds for a stale one are over.
Routine SteamLobby::KeepRoomCurrent(uint64_t lobby) {
    constexpr double heartbeatInterval = 10;
    _unconnectedSince.clear();
    // What an earlier lobby was told must be forgotten, or equal values would never be sent to the
    // new one.
    _told = {};
    for (double nextHeartbeat = 0; currentLobbyID == lobby && SteamManager::Initialized();) {
        UpdateLobbyMemberLimit();
        if (NetworkServer::IsActive() && !IsLoadingScene() && Time::Unscaled() >= nextHeartbeat) {
            PlayersPlatform& steam = *SteamManager::Platform();
            steam.SetLobbyData(lobby, "alive", std::to_string(steam.ServerTime()));
            nextHeartbeat = Time::Unscaled() + heartbeatInterval;
        }
        co_await RealSeconds{_roomCheckInterval};
    }
}

// For the list of public games.
Routine SteamLobby::PublishPublicDetails(uint64_t lobby) {
    PlayersPlatform& first = *SteamManager::Platform();
    const Settings* settings = SettingsManager::Current();
    first.SetLobbyData(lobby, "host_name", first.UserName());
    first.SetLobbyData(lobby, "chill", settings && settings->chillMode == 1 ? "1" : "0");
    // No real day is -1, so the first round writes the entry even for day 0, as an empty text.
    int toldDay = -1;
    bool hasPlace = false;
    while (currentLobbyID == lobby && SteamManager::Initialized()) {
        PlayersPlatform& steam = *SteamManager::Platform();
        ShiftSummaryManager* shifts = ShiftSummaryManager::Instance();
        int day = shifts ? std::max(0, shifts->HudDay()) : 0;
        if (std::exchange(toldDay, day) != day)
            steam.SetLobbyData(lobby, "day", day > 0 ? std::to_string(day) : "");
        // The platform may not know its place at first, so it is asked again each round until it
        // does, and then no more.
        if (std::string place = hasPlace ? "" : steam.OwnPlace(); !place.empty()) {
            steam.SetLobbyData(lobby, "ping_loc", place);
            hasPlace = true;
        }
        co_await RealSeconds{_publicDetailsInterval};
    }
}

// Without those who have left the lobby. Their connections might not be known to be dead yet, and a full crew would
// be hidden from the very player who wants to come back.
int SteamLobby::CountPlayers() const {
    return int(std::ranges::count_if(GameManager::GetAllPlayerControllers(), [&](PlayerController* player) {
        const Connection* client = player->Owner();
        return !client || client->IsLocal() || IsMember(Parse<uint64_t>(client->address).value_or(0));
    }));
}

// Seats taken by players, and by lobby members who are still connecting. Those who have left the lobby hold none,
// even if their connection isn't known to be dead yet.
int SteamLobby::TakenSeats() {
    PlayersPlatform& steam = *SteamManager::Platform();
    std::vector<uint64_t> waiting = steam.LobbyMembers(currentLobbyID);
    // The host is a member too, but its seat depends on hostPlays and is counted with the local
    // connection.
    std::erase(waiting, steam.User());
    int taken = 0;
    for (const Connection* connection : NetworkServer::Connections()) {
        // Each connected member is taken off the waiting list. An erase that finds nobody adds 0:
        // the peer has left the lobby, or a second connection of the same member was already
        // counted.
        if (connection->IsLocal())
            taken += MyNetworkManager::Instance()->hostPlays;
        else
            taken += std::erase(waiting, Parse<uint64_t>(connection->address).value_or(0)) > 0;
    }

    // Whoever has connected or left loses their entry, so their time starts anew if they wait
    // again.
    std::erase_if(_unconnectedSince, [&](const auto& known) {
        return std::find(waiting.begin(), waiting.end(), known.first) == waiting.end();
    });
    double now = Time::Unscaled();
    for (uint64_t member : waiting) {
        // try_emplace keeps the first time seen. The entry stays after the grace has run out, so
        // an idle member holds a seat for 60 seconds and doesn't get another 60.
        double since = _unconnectedSince.try_emplace(member, now).first->second;
        taken += now - since < double(_connectingGrace);
    }
    return taken;
}

// Players who lost their connection can come back until the run has ended. The host then turns strangers away.
bool SteamLobby::AwaitsFriend() const {
    return GameEndController::Ending() == GameEnding::None &&
           std::ranges::any_of(SessionState::Current().crewAddresses, [this](const std::string& address) {
               return !IsMember(Parse<uint64_t>(address).value_or(0));
           });
}

// Compares the room with what was last published and sends only the differences. It does nothing
// on a guest, as that needs an active server.
void SteamLobby::UpdateLobbyMemberLimit() {
    PlayersPlatform* steam = SteamManager::Platform();
    GameManager* game = GameManager::Instance();
    if (!steam || currentLobbyID == 0 || !game || !NetworkServer::IsActive()) return;
    int free = MyNetworkManager::Instance()->maxConnections - TakenSeats();
    bool closed = MyNetworkManager::ClosedToNewPlayers();
    bool ending = GameEndController::EndingUnderway() && !AwaitsFriend();
    bool joinable = free >= 1 && !(_currentLobbyPublic && IsLoadingScene()) && !closed && !ending;
    // Steam's limit includes members without a seat, so it is built from the members present plus
    // the free seats. With 4 connections, a host and a member still connecting give 2 + 2 = 4;
    // once that member's grace is over, 2 + 3 = 5. It can't fall below the number of members.
    int limit = int(steam->LobbyMembers(currentLobbyID).size()) + std::max(0, free);
    int players = CountPlayers();

    // -1 differs from both false and true, so the first call for a lobby publishes everything.
    if (std::exchange(_told.closed, closed) != closed)
        steam->SetLobbyData(currentLobbyID, "closed", closed ? "1" : "0");
    if (std::exchange(_told.ending, ending) != ending)
        steam->SetLobbyData(currentLobbyID, "ending", ending ? "1" : "0");
    if (std::exchange(_told.memberLimit, limit) != limit) steam->SetLobbySeats(currentLobbyID, limit);
    if (std::exchange(_told.joinable, joinable) != joinable)
        steam->SetLobbyJoinable(currentLobbyID, joinable);
    if (std::exchange(_told.playerCount, players) != players)
        steam->SetLobbyData(currentLobbyID, "player_count", std::to_string(players));
}

// What friends see

void SteamLobby::SetLobbyType(const std::string& type) {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam || currentLobbyID == 0) return;
    // The data comes first, as PublishLobbyPresence reads the type from it.
    steam->SetLobbyData(currentLobbyID, "type", type);
    PublishLobbyPresence();
}

void SteamLobby::PublishLobbyPresence() {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam || currentLobbyID == 0) return;
    // Friends could enter by the id in the presence, so an invite-only lobby shows them an empty
    // text.
    bool isSecret = steam->LobbyData(currentLobbyID, "type") == "invite";
    steam->SetPresence(PresenceLobbyKey, isSecret ? "" : std::to_string(currentLobbyID));
}

void SteamLobby::ClearLobbyPresence() {
    if (PlayersPlatform* steam = SteamManager::Platform()) steam->SetPresence(PresenceLobbyKey, "");
}
