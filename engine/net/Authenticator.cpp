/*
 * Passes each side's verdict on a join to the server, the client or the connection.
 */
#include "engine/net/Authenticator.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"

COMPONENT_CLASS(Authenticator) {}

void Authenticator::ServerAccept(Connection& client) { NetworkServer::Accept(client); }

void Authenticator::ServerReject(Connection& client, double delay) {
    // Cleared right away, because a delayed disconnect leaves the connection open for a while.
    client._authenticated = false;
    client.Disconnect(delay);
}

void Authenticator::ClientAccept() { NetworkClient::Accept(); }

void Authenticator::ClientReject() {
    NetworkClient::Server()._authenticated = false;
    NetworkClient::Server().Disconnect();
}
