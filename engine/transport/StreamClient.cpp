#include "engine/transport/StreamClient.h"

#include "engine/transport/Handshake.h"
#include "engine/transport/LineKeys.h"
#include "engine/transport/Transport.h"

#include <fmt/format.h>

namespace {
constexpr double AskAgainAfter = 0.2;
constexpr int MostQuestions = 5; // with one cookie
constexpr int FewQuestions = 10; // without an answer, before giving up
constexpr int MostReceivedInAFrame = 20000;
}

StreamClient::StreamClient(Transport& owner, std::unique_ptr<DatagramSocket> socket, const Address& server,
                           const Key256& secretKey, double now, double connectTimeout, double timeout)
    : _owner(owner), _socket(std::move(socket)), _server(server), _heardFrom(server),
      _sendDatagram([this](auto datagram) {
          _socket->Send(_server, datagram);
          // Nobody is sure to be there: anyone can pass on what the server sent.
          if (_heardFrom != _server) _socket->Send(_heardFrom, datagram);
      }),
      _timeout(timeout), _connectTimeout(connectTimeout), _askAt(now), _exchange(secretKey) {}

void StreamClient::Send(std::span<const uint8_t> message, int channel) {
    if (_connected && !_ended) _stream->Send(message, channel);
}

void StreamClient::Receive(double now) {
    Address from;
    for (int i = 0; i < MostReceivedInAFrame && !_ended; i++) {
        auto datagram = _socket->Receive(from);
        if (!datagram) break;
        if (_stream && _stream->Receive(*datagram, now))
            _heardFrom = {from.ip, from.port}; // from any of our own addresses, as we may move
        else if ((from != _server && from != _heardFrom) || !ReadAnswer(*datagram, now))
            _dropped++;
    }
    if (_ended || !_stream) return;

    if (!_connected) {
        _connected = true;
        _owner.onClientConnected();
    }
    DeliverInbox();
    if (_stream->Ended()) End(ClientFault::Other, _stream->Fault());
}

// False if it doesn't answer a question of ours.
bool StreamClient::ReadAnswer(std::span<const uint8_t> datagram, double now) {
    auto answer = Handshake::Read(datagram);
    if (!answer) return false;
    if (answer->kind == Handshake::Cookie && answer->key == _exchange.PublicKey()) {
        if (!_cookie || _asked >= MostQuestions) _askAt = now, _asked = 0;
        _cookie = answer->cookie;
        return true;
    }
    if (_stream || answer->kind != Handshake::Welcome || answer->cookie != _cookie) return false;
    auto keys = LineKeys::Agree(_exchange, _exchange.PublicKey(), answer->key);
    if (!keys || keys->proof != answer->proof) return false;
    _stream = std::make_unique<ReliableStream>(keys->toServer, keys->toClient, now, _timeout);
    _line = keys->name;
    return true;
}

void StreamClient::DeliverInbox() {
    StreamInbox inbox = _stream->TakeInbox();
    for (auto& message : inbox.messages) {
        if (_ended) return;
        _owner.onClientData(inbox.Bytes(message), message.channel);
    }
}

void StreamClient::Flush(double now) {
    if (_ended) return;
    if (_connected) {
        _stream->Flush(now, _sendDatagram);
        if (_stream->Ended()) return End(ClientFault::Other, _stream->Fault());
        if (_stream->InTouch(now))
            _cookie.reset();
        else
            Ask(now);
        return;
    }
    if (_giveUpAt < 0) _giveUpAt = now + _connectTimeout;
    if (now >= _giveUpAt && _askedInAll >= FewQuestions) {
        End(ClientFault::Other, fmt::format("no answer from {}:{}", _server.Host(), _server.port));
        return;
    }
    Ask(now);
}

void StreamClient::Ask(double now) {
    if (now < _askAt) return;
    _askAt = now + AskAgainAfter;
    ++_askedInAll;
    Handshake question{Handshake::Hello, _exchange.PublicKey()};
    // If a cookie doesn't help, the server may have restarted in the meantime.
    if (_cookie && _asked++ < MostQuestions) {
        question.kind = Handshake::Connect, question.cookie = *_cookie;
        if (_stream) question.proof = ProofOfLine(_line, *_cookie);
    }
    _sendDatagram(question.Write().Written());
}

void StreamClient::Disconnect(double now) {
    if (_ended) return;
    if (_stream) _stream->Close(now, _sendDatagram);
    _ended = true;
    if (_connected) _owner.onClientDisconnected();
}

void StreamClient::End(ClientFault fault, const std::string& reason) {
    if (_ended) return;
    _ended = true;
    if (!reason.empty()) _owner.onClientError(fault, reason);
    _owner.onClientDisconnected();
}
