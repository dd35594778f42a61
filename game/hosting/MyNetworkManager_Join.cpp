#include "game/hosting/MyNetworkManager.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/hosting/SteamLobby.h"
#include "game/player/GameManager.h"
#include "game/save/SaveManager.h"
#include "game/session/JoinSync.h"
#include "game/session/SessionState.h"
#include "game/session/WorldSeed.h"

#include <algorithm>

void MyNetworkManager::OnServerConnect(Connection& client) {
    if (client.IsLocal()) return;
    StartRoutine(SendWorldSeedWhenKnown(client));
    StartRoutine(EndUnlessItPlays(client));
}

bool MyNetworkManager::HasTooManyWaiting(const Connection& client) {
    constexpr int Most = 6;
    return std::ranges::count_if(NetworkServer::Connections(), [&](const Connection* other) {
               return other->address == client.address && other->IsAuthenticated() && !other->Player();
           }) >= Most;
}

Routine MyNetworkManager::EndUnlessItPlays(Ref<Connection> client) {
    constexpr double Patience = 300; // slow computers take a long time to load
    double end = Time::Unscaled() + Patience;
    co_await Until{[&] { return !client || client->Player() || Time::Unscaled() > end; }};
    if (client && !client->Player()) client->Disconnect();
}

Routine MyNetworkManager::SendWorldSeedWhenKnown(Ref<Connection> client) {
    co_await Until{[&] { return !client || WorldSeed::IsKnown(); }};
    if (!client) co_return;
    client->Send(WorldSeedMessage{WorldSeed::Value(), WorldSeed::IsLegacy()});
    client->Send(SeasonMessage{Season::Current(), Season::IsOneDay()});
}

void MyNetworkManager::OnServerReady(Connection& client) {
    if (client.Player()) return Super::OnServerReady(client);
    StartRoutine(SyncThenSpawn(client));
}

static bool HasLeftLobby(const Connection& client) {
    SteamLobby* lobby = SteamLobby::Instance();
    return lobby && !lobby->IsMember(Parse<uint64_t>(client.address).value_or(0));
}

bool MyNetworkManager::IsDead(const Connection& line) {
    constexpr double Silence = 2; // seconds; a running game sends something many times a second
    return !line.IsLocal() && line.SilentFor() > Silence;
}

Routine MyNetworkManager::SyncThenSpawn(Ref<Connection> client) {
    int id = client->id;
    co_await Until{[&] { return !client || !SaveManager::LoadInProgress(); }};
    if (!client || client->Player()) co_return;
    // It could have been accepted long ago.
    if (const char* reason = WasKicked(*client)     ? "Error_Kicked"
                             : ClosedToNewPlayers() ? "Error_GameClosed"
                                                    : nullptr) {
        LogWarning("[MyNetworkManager] refusing connection {}: {}", id, reason);
        DisconnectWithReason(*client, reason);
        co_return;
    }
    size_t players = GameManager::GetAllPlayerControllers().size();
    if (int(players) >= std::min(maxConnections, GameManager::MaxPlayers)) {
        // One of them could be this same player after a crash, or somebody who has left the lobby.
        for (Ref<Connection> old : std::vector(NetworkServer::Connections())) {
            if (old == client || !IsDead(*old)) continue;
            if (old->address != client->address && !(ProvesIdentity() && HasLeftLobby(*old))) continue;
            old->Disconnect();
            co_await Until{[&] { return !old || !client; }};
            if (!client) co_return;
            break;
        }
        players = GameManager::GetAllPlayerControllers().size();
    }
    if (int(players) >= std::min(maxConnections, GameManager::MaxPlayers)) {
        LogWarning("[MyNetworkManager] refusing connection, game full ({} player(s))", players);
        DisconnectWithReason(*client, "Error_LobbyFull");
        co_return;
    }
    if (client->IsLocal() && !hostPlays)
        NetworkServer::SetReady(*client);
    else
        NetworkServer::AddPlayer(*client, Instantiate(*playerTemplate));
    if (client->IsLocal()) co_return; // the host already has the world

    constexpr size_t MostRemembered = 16;
    OrderedSet<std::string>& crew = SessionState::Current().crewAddresses;
    crew.Erase(client->address);
    crew.Add(client->address);
    if (crew.Size() > MostRemembered) crew.Erase(std::string(*crew.begin()));
    JoinSync::SendWorldTo(*client);
    std::vector<JoinSync*> parts = JoinSync::All();
    std::vector<Ref<JoinSync>> replays(parts.begin(), parts.end());
    auto isPending = [&] {
        return std::any_of(replays.begin(), replays.end(),
                           [&](auto& part) { return part && part->IsReplayPendingFor(*client); });
    };
    for (float elapsed = 0; client; elapsed += Time::UnscaledDelta()) {
        if (elapsed >= _worldSyncTimeout) {
            LogWarning("[MyNetworkManager] world sync for connection {} still pending after {}s", id,
                       _worldSyncTimeout);
            co_return;
        }
        if (!isPending()) {
            LogInfo("[MyNetworkManager] world sync complete for connection {} after {:.1f}s", id, elapsed);
            co_return;
        }
        co_await NextFrame{};
    }
}
