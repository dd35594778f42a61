// Decides who can join: a component that the NetworkManager refers to. Both sides exchange whatever messages
// they like, with handlers for Hears::Everyone, until each side accepts or rejects.
#pragma once

#include "engine/net/Connection.h"
#include "engine/objects/Component.h"

class Authenticator : public Component {
    COMPONENT(Authenticator, Component);

public:
    virtual void OnStartServer() {}
    virtual void OnStopServer() {}
    virtual void OnStartClient() {}
    virtual void OnStopClient() {}
    virtual void OnServerAuthenticate(Connection& client) { ServerAccept(client); } // it has connected
    virtual void OnClientAuthenticate() { ClientAccept(); }                         // to the server

    void ServerAccept(Connection& client);                   // the join continues
    void ServerReject(Connection& client, double delay = 0); // ends it, after `delay` real seconds
    void ClientAccept();
    void ClientReject();
};
