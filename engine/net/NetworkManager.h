// Starts and ends sessions, and tells the game what becomes of them. The game derives its manager from this
// one and puts it on an object of its first scene, which then outlives all scenes.
//
// A hook's base version does the ordinary thing; call it where its comment says so.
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

    std::string onlineScene;  // loaded when a session starts; "" to stay in the present one
    std::string offlineScene; // loaded when it ends; "" for none
    int maxConnections = 4;   // for the game to heed: the session itself turns nobody away
    Ref<GameObject> playerTemplate;
    Ref<Authenticator> authenticator; // without one, everybody may join
    Transport* transport = nullptr;   // that the next session uses
    bool listen = true;               // whether others can join a session that this peer hosts

    bool StartHost(); // false: a session is running already
    void StartClient(const std::string& address);
    void StopHost();
    void StopClient(); // also after the connection was lost
    // All peers load another scene. Objects that outlive scenes stay spawned.
    void ChangeScene(const std::string& name);
    void LoadOfflineScene(); // unless it is there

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
    // The server has ended the session, or is out of reach. Base: stops the client. Whoever keeps it running keeps the
    // world as it was last.
    virtual void OnServerGone() { StopClient(); }
    // Whether a server may take this client to that scene.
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

    bool _startingHost = false; // its own client comes when the scene is there
    bool _stopping = false;     // hooks may ask for it again
};
