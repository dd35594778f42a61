#include "engine/transport/DelayTransport.h"

DelayTransport::DelayTransport(std::unique_ptr<Transport> inner, std::function<double()> clock, unsigned seed)
    : _inner(std::move(inner)), _clock(std::move(clock)), _random(seed) {
    _inner->onClientConnected = [this] { onClientConnected(); };
    _inner->onClientData = [this](Bytes message, int channel) { onClientData(message, channel); };
    _inner->onClientDisconnected = [this] { onClientDisconnected(); };
    _inner->onClientError = [this](ClientFault fault, const std::string& reason) {
        onClientError(fault, reason);
    };
    _inner->onServerConnected = [this](int id, const std::string& address) {
        onServerConnected(id, address);
    };
    _inner->onServerData = [this](int id, Bytes message, int channel) { onServerData(id, message, channel); };
    _inner->onServerDisconnected = [this](int id) { onServerDisconnected(id); };
    _inner->onServerError = [this](int id, const std::string& reason) { onServerError(id, reason); };
}

void DelayTransport::Hold(int connection, Bytes message, int channel) {
    auto chance = [this] {
        return double(_random() - _random.min()) / double(_random.max() - _random.min());
    };
    if (channel != Reliable) channel = Unreliable;
    if (channel == Unreliable && chance() < loss) return;
    _held[channel].push_back(
        {connection, {message.begin(), message.end()}, _clock() + latency + jitter * chance()});
}

void DelayTransport::Release() {
    for (int channel : {Reliable, Unreliable}) {
        // In order: a message that waits longer holds up those behind it.
        while (!_held[channel].empty() && _held[channel].front().leavesAt <= _clock()) {
            Message message = std::move(_held[channel].front());
            _held[channel].pop_front();
            if (message.connection == 0)
                _inner->ClientSend(message.bytes, channel);
            else
                _inner->ServerSend(message.connection, message.bytes, channel);
        }
    }
}

void DelayTransport::ClientLateUpdate() {
    Release();
    _inner->ClientLateUpdate();
}

void DelayTransport::ServerLateUpdate() {
    Release();
    _inner->ServerLateUpdate();
}

void DelayTransport::ClientDisconnect() {
    for (auto& messages : _held) messages.clear();
    _inner->ClientDisconnect();
}

void DelayTransport::ServerStop() {
    for (auto& messages : _held) messages.clear();
    _inner->ServerStop();
}

void DelayTransport::Shutdown() {
    for (auto& messages : _held) messages.clear();
    _inner->Shutdown();
}
