// The client side of the current peer's session: its connection to the server, and the objects that the
// server has spawned here. On the host, it uses the server's objects.
#pragma once

#include "engine/net/Connection.h"

#include <functional>
#include <map>

class NetworkIdentity;
class Transport;
enum class ClientFault : uint8_t;
class WireReader;

class NetworkClient {
public:
    static bool IsActive(); // connected, or connecting
    static bool IsConnected();
    static ClientFault Fault();   // why the last attempt failed
    static bool IsReady();        // the world's objects have arrived
    static bool IsLoadingScene(); // Scenes::LoadProgress says how far it is
    static Connection& Server();  // throws if there is no connection

    static NetworkIdentity* LocalPlayer();
    // Objects that have started on the client side, by their net id.
    static const std::map<uint32_t, NetworkIdentity*>& Spawned();
    static NetworkIdentity* Find(uint32_t netId);

    template <class T>
    static void Send(const T& message, Channel channel = Channel::Reliable) {
        Server().Send(message, channel);
    }
    // Sets the handler of a message type, until the client stops. A later one replaces it.
    template <class T>
    static void OnMessage(std::function<void(const T& message)> handler, Hears hears = Hears::Authenticated) {
        SetHandler(MessageIdOf<T>, hears, [handler = std::move(handler)](WireReader& reader) {
            T message;
            TypeOf<T>().Read(reader, &message);
            return [&handler, message = std::move(message)] { handler(message); };
        });
    }
    template <class T>
    static void StopHearing() {
        SetHandler(MessageIdOf<T>, Hears::Everyone, nullptr);
    }

private:
    friend class Authenticator;
    friend class NetworkManager;
    friend class OwnClientQueue;

    // Reads a message, and returns what then runs as game code.
    using Handler = std::function<std::function<void()>(WireReader& reader)>;
    static void SetHandler(MessageId id, Hears hears, Handler handler);

    static void Connect(Transport& transport, const std::string& address);
    static void ConnectToOwnServer();
    static void Connected();
    static void Accept();
    static void Stop();

    static void ReceiveAll();
    static void Handle(std::span<const uint8_t> message);
    static void HandleNow(std::span<const uint8_t> message);
    static void HandleWaiting();
    static void Receive(std::span<const uint8_t> message);
    static void ReceiveScene(WireReader& reader);
    static void FinishScene();
    static void SendAll();
    friend struct ClientFrame;
};
