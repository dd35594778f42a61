/*
 * Takes a session through its start, scene changes and end, and calls the hooks of the game and
 * the authenticator on the way. Hosting runs from StartHost through a scene change to SceneLoaded,
 * which spawns the scene's objects and only then connects the host's own client. Ending goes the
 * other way: the client stops first, then the server, and then the offline scene is loaded. Two
 * flags hold this together: _startingHost is kept until the scene is there, and _stopping turns
 * away a stop that a hook asks for during another.
 */
#include "engine/net/NetworkManager.h"

#include "engine/base/Log.h"
#include "engine/net/Authenticator.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/SceneObjects.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/objects/World.h"

COMPONENT_CLASS(NetworkManager) {
    FIELDS(onlineScene, offlineScene, maxConnections, playerTemplate, authenticator, listen);
}

static PeerLocal<Ref<NetworkManager>> s_instance;

NetworkManager& NetworkManager::Instance() { return **s_instance; }

NetworkManager* NetworkManager::InstanceOrNone() { return s_instance->Get(); }

void NetworkManager::Awake() {
    if (*s_instance) return Destroy(gameObject); // the menu scene brings one along each time it loads
    *s_instance = this;
    gameObject.Persist();
    // A second manager has already returned above, so it never reacts to scene loads. Loads in
    // other modes leave a scene change open.
    Scenes::Loaded().Add(this, [this](Scene&, Scenes::Mode mode) {
        if (mode == Scenes::Mode::Single) SceneLoaded();
    });
}

// While it can still be found, since the session's last hooks ask for it.
void NetworkManager::OnDestroying() {
    // A second manager that Awake destroys isn't the instance, so its end leaves the running
    // session alone.
    if (InstanceOrNone() != this) return;
    // With an empty name, LoadOfflineScene does nothing, so stopping here doesn't load a scene.
    offlineScene.clear();
    if (NetworkServer::IsActive())
        StopHost();
    else
        StopClient();
}

// Runs a hook in a way that a failing one doesn't keep the session from starting or ending.
static void Run(const char* name, Component* who, auto&& hook) { Peer::Current().Run(name, who, hook); }

// The server

bool NetworkManager::StartHost() {
    if (NetworkServer::IsActive() || NetworkClient::IsActive()) {
        LogWarning("[NetworkManager] a session is already running");
        return false;
    }
    // Thrown before anything has started, so that no half-started session remains.
    if (listen && !transport) throw std::logic_error("a host that others can join needs a transport");
    NetworkServer::Start(listen ? transport : nullptr);
    if (authenticator) Run("OnStartServer", &*authenticator, [&] { authenticator->OnStartServer(); });
    Run("OnStartServer", this, [&] { OnStartServer(); });
    // Set before the branches, since SceneLoaded uses it up, and without an online scene that runs
    // right here.
    _startingHost = true;
    if (onlineScene.empty()) {
        // The current scene counts as a new one: this sets the flag without which SceneLoaded
        // would return early.
        NetworkServer::BeginSceneChange("");
        SceneLoaded();
    } else {
        ChangeScene(onlineScene);
    }
    return true;
}

void NetworkManager::ChangeScene(const std::string& name) {
    SERVER_ONLY();
    NetworkServer::BeginSceneChange(name);
    Scenes::LoadSoon(name);
}

void NetworkManager::SceneLoaded() {
    if (!NetworkServer::IsActive()) {
        if (NetworkClient::IsLoadingScene()) NetworkClient::FinishScene();
        return;
    }
    // A scene that the server loads without ChangeScene gets no further than this: its objects
    // aren't spawned and clients aren't told.
    if (!NetworkServer::IsChangingScene()) return;
    World::Current().RunStarts();
    SceneObjects::SpawnAll(Scenes::Active());
    // Taken and cleared in one step, so that later scene changes don't connect the own client
    // again.
    bool starting = std::exchange(_startingHost, false);
    if (starting) {
        NetworkClient::ConnectToOwnServer();
        if (authenticator) Run("OnStartClient", &*authenticator, [&] { authenticator->OnStartClient(); });
        Run("OnStartClient", this, [&] { OnStartClient(); });
    }
    Run("OnServerSceneLoaded", this, [&] { OnServerSceneLoaded(); });
    NetworkServer::EndSceneChange();
    if (starting) {
        // It comes after EndSceneChange, so it misses the scene message sent there. Accept sends
        // it one instead, since no change is under way any more.
        NetworkServer::ConnectOwnClient();
        NetworkClient::Connected();
    }
}

void NetworkManager::Authenticate(Connection& client) {
    // With an authenticator, the connection stays unauthenticated until NetworkServer::Accept is
    // called for it.
    if (!authenticator) return NetworkServer::Accept(client);
    Run("OnServerAuthenticate", &*authenticator, [&] { authenticator->OnServerAuthenticate(client); });
}

void NetworkManager::OnServerReady(Connection& client) { NetworkServer::SetReady(client); }

void NetworkManager::OnServerDisconnect(Connection& client) {
    // Goes through a copy, so changes to the connection's list don't disturb the loop. Objects
    // that have another owner by their turn are kept.
    for (NetworkIdentity* identity : std::vector(client.Owned()))
        if (identity->Owner() == &client) Destroy(identity->gameObject);
}

void NetworkManager::StopHost() {
    // The flag is only touched if a server is active; otherwise a call without a session would
    // leave it set and block every later stop.
    if (!NetworkServer::IsActive() || std::exchange(_stopping, true)) return;
    EndClient();
    EndServer();
    _stopping = false;
    LoadOfflineScene();
}

void NetworkManager::EndServer() {
    Run("OnStopServer", this, [&] { OnStopServer(); });
    if (authenticator) Run("OnStopServer", &*authenticator, [&] { authenticator->OnStopServer(); });
    NetworkServer::Stop();
    _startingHost = false;
}

// The client

void NetworkManager::StartClient(const std::string& address) {
    if (NetworkServer::IsActive() || NetworkClient::IsActive()) {
        LogWarning("[NetworkManager] a session is already running");
        return;
    }
    if (!transport) throw std::logic_error("a client needs a transport");
    NetworkClient::Connect(*transport, address);
    if (authenticator) Run("OnStartClient", &*authenticator, [&] { authenticator->OnStartClient(); });
    Run("OnStartClient", this, [&] { OnStartClient(); });
}

void NetworkManager::AuthenticateClient() {
    if (!authenticator) return NetworkClient::Accept();
    Run("OnClientAuthenticate", &*authenticator, [&] { authenticator->OnClientAuthenticate(); });
}

void NetworkManager::StopClient() {
    if (!NetworkClient::IsActive()) return;
    // A host can't go on without its own client: stopping that one ends the whole session.
    if (NetworkServer::IsActive()) return StopHost();
    if (std::exchange(_stopping, true)) return;
    EndClient();
    _stopping = false;
    LoadOfflineScene();
}

void NetworkManager::EndClient() {
    // StopHost comes here in any case. If no client is active, its stop hooks don't run.
    if (!NetworkClient::IsActive()) return;
    Run("OnClientDisconnect", this, [&] { OnClientDisconnect(); });
    if (authenticator) Run("OnStopClient", &*authenticator, [&] { authenticator->OnStopClient(); });
    Run("OnStopClient", this, [&] { OnStopClient(); });
    NetworkClient::Stop();
}

// A player who never left it, because the session failed before that, finds it unchanged.
void NetworkManager::LoadOfflineScene() {
    // The name alone isn't enough: while another scene is still loading, the offline one can be
    // active but about to go, so it is loaded again.
    bool isThere = Scenes::Active().name == offlineScene && Scenes::LoadProgress() == 1;
    if (!offlineScene.empty() && !isThere) Scenes::LoadSoon(offlineScene);
}
