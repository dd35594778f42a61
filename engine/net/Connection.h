// A client, as the server sees it; on a client, its connection to the server.
//
// It is destroyed when the connection ends. To keep it across frames, use a Ref<Connection>, which then
// becomes null.
#pragma once

#include "engine/net/Message.h"
#include "engine/objects/Object.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

class NetworkIdentity;

class Connection : public Object {
public:
    enum Side { ToClient, ToServer };
    Connection(Side side, int id, std::string address, bool local);
    ~Connection() override;

    const int id;              // 0 is the host's own client
    const std::string address; // without port; "localhost" for the host's own client

    bool IsLocal() const { return _local; } // the host's own client
    bool IsAuthenticated() const { return _authenticated; }
    bool IsReady() const { return _ready; } // it has the world's objects, and gets their state and calls

    NetworkIdentity* Player() const { return _player; }
    const std::vector<NetworkIdentity*>& Owned() const { return _owned; } // in the order it got them
    double RoundTrip() const { return _roundTrip; }                       // seconds
    double SilentFor() const;                                             // seconds since it was last heard

    template <class T>
    void Send(const T& message, Channel channel = Channel::Reliable) {
        SendMessage(MessageIdOf<T>, TypeOf<T>(), &message, channel);
    }

    // Ends the connection, after `delay` real seconds. Messages sent earlier still go out.
    void Disconnect(double delay = 0);
    bool IsEnding() const { return _disconnectAt >= 0; } // Disconnect has been called

private:
    friend class Authenticator;
    friend class ClientObjects;
    friend class NetworkClient;
    friend class NetworkClock;
    friend class NetworkServer;
    friend class ServerObjects;
    friend struct MovingPoses;

    void SendMessage(MessageId id, const Type& type, const void* message, Channel channel);
    void Write(std::span<const uint8_t> message, Channel channel = Channel::Reliable);
    void WriteNow(std::span<const uint8_t> message, Channel channel = Channel::Reliable);
    void Release(); // sends what was held back
    void CountMalformed(const char* reason);
    void Refuse(const std::string& what, const char* reason); // logs it, unless it has refused a lot already

    struct Traffic; // data waiting to be sent, and pieces of data that is arriving
    std::unique_ptr<Traffic> _traffic;

    const Side _side;
    const bool _local;
    bool _authenticated = false;
    bool _ready = false;
    bool _joining = false; // its player is being made: everything else waits until it has been sent the world
    bool _holding = false; // objects are being spawned: everything else waits until they have been sent
    NetworkIdentity* _player = nullptr;
    std::vector<NetworkIdentity*> _owned;
    double _roundTrip = 0;
    double _heardAt;
    int _malformed = 0;        // messages that couldn't be read
    int _refused = 0;          // messages that it wasn't allowed to send
    double _disconnectAt = -1; // -1: not asked for
};
