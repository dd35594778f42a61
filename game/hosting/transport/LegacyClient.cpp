/*
 * Builds a connection on top of packets that have none: it sends CONNECT to the host and counts as
 * connected once ACCEPT_CONNECT comes back. ReceiveData drives this in each frame and also checks
 * the deadline. The host's id doubles as the state, since clearing it makes later packets and
 * calls fall through.
 */
#include "game/hosting/transport/LegacyClient.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/Time.h"
#include "game/hosting/transport/VessaSteamworks.h"

void LegacyClient::Connect(const std::string& host) {
    _address = host;
    _host = Parse<uint64_t>(host).value_or(0);
    if (_host == 0) return Fail("Connection string was not in the right format. Did you enter a SteamId?");
    // A Timeout of 0 or less still allows one second.
    _giveUpAt = Time::Unscaled() + std::max(1, _transport.Timeout);
    SendInternal(_host, CONNECT);
}

void LegacyClient::Fail(const std::string& reason) {
    _transport.onClientError(ClientFault::Other, reason);
    End();
}

void LegacyClient::End() {
    // The id is cleared before the callback below, so a Disconnect called from there does nothing.
    if (uint64_t host = std::exchange(_host, 0)) WaitForClose(host);
    Connected = false;
    Error = true;
    _transport.onClientDisconnected();
}

void LegacyClient::Disconnect() {
    if (_host == 0) return;
    SendInternal(_host, DISCONNECT);
    // An attempt that was not yet accepted is dropped quietly, without onClientDisconnected or
    // Error.
    if (Connected)
        End();
    else
        WaitForClose(std::exchange(_host, 0));
}

void LegacyClient::ReceiveData() {
    if (_host == 0) return;
    Receive();
    // Checked after Receive, so an acceptance that arrives in the last frame still counts.
    if (!Connected && _host != 0 && Time::Unscaled() >= _giveUpAt)
        Fail(fmt::format("Connection to {} timed out.", _address));
}

void LegacyClient::Send(std::span<const uint8_t> data, int channel) {
    if (Connected) SendData(_host, data, channel);
}

void LegacyClient::OnPacketsRequested(uint64_t user) {
    if (user == _host)
        _steam.AcceptPackets(user);
    else
        LogWarning("P2P Acceptance Request from unknown host ID.");
}

void LegacyClient::OnPacketsFailed(uint64_t user) {
    // After the end _host is 0, which a user of 0 would otherwise match.
    if (user == _host && user != 0) End();
}

void LegacyClient::OnReceiveInternalData(uint8_t message, uint64_t from) {
    if (from != _host || _host == 0) return;
    if (message == ACCEPT_CONNECT && !Connected) {
        Connected = true;
        LogInfo("Connection established.");
        _transport.onClientConnected();
    } else if (message == DISCONNECT && Connected) { // or it could be from an earlier session
        // Data still queued must be delivered before End, because OnReceiveData drops it once
        // Connected is false.
        ReceiveChannels();
        LogInfo("Disconnected.");
        End();
    }
}

void LegacyClient::OnReceiveData(std::span<const uint8_t> data, uint64_t from, int channel) {
    if (from == _host && Connected)
        _transport.onClientData(data, channel);
    else
        LogWarning("Received a message from an unknown");
}
