/*
 * Runs one link to the host, from the attempt to its end. Notices in OnLinkChanged move it to
 * connected or ended, ReceiveData passes messages on and watches the deadline, and Send and
 * FlushData go through the backlog. Callbacks into the transport can end the link at any of these
 * points, so the state is checked again after them.
 */
#include "game/hosting/transport/NextClient.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/Time.h"
#include "game/hosting/transport/NextCommon.h"
#include "game/hosting/transport/VessaSteamworks.h"

void NextClient::Connect(const std::string& host) {
    _host = host;
    uint64_t user = Parse<uint64_t>(host).value_or(0);
    if (user == 0) return Fail("Connection string was not in the right format. Did you enter a SteamId?");
    // Allows at least one second, even if Timeout is 0.
    _giveUpAt = Time::Unscaled() + std::max(1, _transport.Timeout);
    _link = _steam.Connect(user, NextCommon::ConnectionOptions());
    // Link 0 means that no attempt was started; End then has nothing to close but still reports
    // the failure.
    if (_link == 0) Fail("Connection failed.");
}

void NextClient::Fail(const std::string& reason) {
    _transport.onClientError(ClientFault::Other, reason);
    End("Disconnected");
}

// Ends the connection or the attempt, and reports it once.
void NextClient::End(const char* text) {
    // Cleared before the close, so a notice about this link that arrives later no longer matches
    // in OnLinkChanged.
    if (uint32_t link = std::exchange(_link, 0)) _steam.Close(link, NextCommon::OrdinaryEnd, text);
    Connected = false;
    Error = true;
    // Held messages belong to the old link and must not go out on a new one.
    _backlog = {};
    _transport.onClientDisconnected();
}

void NextClient::Disconnect() {
    // Only an established connection reports its end here; an unfinished attempt is closed without
    // onClientDisconnected or Error.
    if (Connected)
        End("Graceful disconnect");
    else if (uint32_t link = std::exchange(_link, 0))
        _steam.Close(link, NextCommon::OrdinaryEnd, "Graceful disconnect");
}

void NextClient::OnLinkChanged(const LinkChange& change) {
    // Skips notices about links that this client doesn't hold or has already given up.
    if (_link == 0 || change.link != _link) return;
    if (change.state == LinkState::Connected) {
        Connected = true;
        LogInfo("Connection established.");
        _transport.onClientConnected();
    } else if (NextCommon::HasEnded(change)) {
        NextCommon::LogAbnormalEnd("client", change);
        // Receives the last messages, such as the reason for the end.
        while (Connected && TakeMessages()) continue;
        // A handler of the last messages may have disconnected, in which case the end has been
        // reported already.
        if (_link == 0) return;
        // An end before the connection was made is a refusal, so it is also reported as an error,
        // with the platform's text.
        if (Connected)
            End("Disconnected");
        else
            Fail(fmt::format("Connection to {} was refused: {}", _host, change.endText));
    }
}

void NextClient::ReceiveData() {
    if (Connected)
        TakeMessages(); // earlier messages wait in the link
    else if (_link != 0 && Time::Unscaled() >= _giveUpAt)
        Fail(fmt::format("Connection to {} timed out.", _host));
}

bool NextClient::TakeMessages() {
    // One call takes a limited batch, which bounds the work in a frame. When the link has ended,
    // OnLinkChanged repeats it until nothing is left: 600 waiting messages come as 256, 256 and
    // 88, then none.
    std::vector<std::vector<uint8_t>> messages = _steam.Receive(_link, NextCommon::MAX_MESSAGES);
    for (const auto& message : messages) {
        auto received = NextCommon::ProcessMessage(message);
        // Checked for each message, because a handler can end the connection in the middle of a
        // batch.
        if (received && Connected) _transport.onClientData(received->data, received->channel);
    }
    return !messages.empty();
}

void NextClient::Send(std::span<const uint8_t> data, int channel) {
    if (!Connected) return;
    PlatformResult result = _backlog.SendOrHold(_steam, _link, data, channel);
    // Ok can also mean that the message is held for later.
    if (result == PlatformResult::Ok) return;
    LogInfo("Connection to server was lost.");
    End("Disconnected");
}

void NextClient::FlushData() {
    if (!Connected) return;
    PlatformResult result = _backlog.Drain(_steam, _link);
    // Drain also returns Ok when the buffer is still full and the rest stays held.
    if (result == PlatformResult::Ok) return _steam.Flush(_link);
    LogInfo("Connection to server was lost while sending held messages ({}).", int(result));
    End("Disconnected");
}
