// Starts and ends sessions, and keeps the game informed about them. The game derives its own manager from
// this one and puts it on an object in its first scene, which then outlives all scenes.
//
// Call a hook's base version if its comment describes one.
#pragma once

#include "engine/net/Connection.h"
#include "engine/objects/Component.h"

class Authenticator;
class Transport;

class NetworkManager : public Component {
    COMPONENT(NetworkManager, Component);

public:
    static NetworkManager& Instance(); // throws without one
    static NetworkManager* InstanceOrNone();

    std::string onlineScene;  // loaded when a session starts; "" to stay in the current one
    std::string offlineScene; // loaded when it ends; "" for none
    int maxConnections = 4;   // for the game to enforce: the session itself turns nobody away
    Ref<GameObject> playerTemplate;
    Ref<Authenticator> authenticator; // without one, everybody can join
    Transport* transport = nullptr;   // for the next session
    bool listen = true;               // whether others can join a session that this peer hosts
    bool hostPlays = true;            // false for a host without a screen: its own client gets no player

    bool StartHost(); // false if a session is already running
    void StartClient(const std::string& address);
    void StopHost();
    void StopClient(); // even after the connection was lost
    // Makes all peers load another scene. Objects that outlive scenes stay spawned.
    void ChangeScene(const std::string& name);
    void LoadOfflineScene(); // unless it is already loaded

protected:
    virtual void OnStartServer() {}
    virtual void OnStopServer() {}                       // its connections still exist
    virtual void OnServerSceneLoaded() {}                // its objects have had their OnServerStart
    virtual void OnServerConnect(Connection&) {}         // authenticated
    virtual void OnServerReady(Connection& client);      // has loaded the scene. Base: sends it the world
    virtual void OnServerDisconnect(Connection& client); // Base: destroys the objects that it still owns
    virtual void OnStartClient() {}
    virtual void OnStopClient() {}
    virtual void OnClientConnect() {} // authenticated
    virtual void OnClientDisconnect() {}
    // The server has ended the session, or can't be reached. Base: stops the client. Without that, the last
    // state of the world remains.
    virtual void OnServerGone() { StopClient(); }
    // Whether a server can take this client to that scene.
    virtual bool MayPlayIn(const std::string& /*scene*/) const { return true; }

    void Awake() override;
    void OnDestroying() override;

private:
    friend class NetworkClient;
    friend class NetworkServer;

    void Authenticate(Connection& client);
    void AuthenticateClient();
    void SceneLoaded();
    void EndClient();
    void EndServer();

    bool _startingHost = false; // its own client follows once the scene is loaded
    bool _stopping = false;     // hooks can ask for it again
};
