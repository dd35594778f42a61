#include "engine/transport/StreamClient.h"

#include "engine/transport/Handshake.h"
#include "engine/transport/Transport.h"

#include <fmt/format.h>

namespace {
constexpr double AskAgainAfter = 0.2;
constexpr int MostQuestions = 5; // with one cookie
constexpr int FewQuestions = 10; // before nobody is there
constexpr int MostDatagramsInAFrame = 20000;
}

StreamClient::StreamClient(Transport& owner, std::unique_ptr<DatagramSocket> socket, const Address& server,
                           uint64_t random, double now, double connectTimeout, double timeout)
    : _owner(owner), _socket(std::move(socket)), _server(server),
      _sendDatagram([this](auto datagram) { _socket->Send(_server, datagram); }), _timeout(timeout),
      _connectTimeout(connectTimeout), _askAt(now), _number(random) {}

void StreamClient::Send(std::span<const uint8_t> message, int channel) {
    if (_connected && !_ended) _stream->Send(message, channel);
}

void StreamClient::Receive(double now) {
    Address from;
    for (int i = 0; i < MostDatagramsInAFrame && !_ended; i++) {
        auto datagram = _socket->Receive(from);
        if (!datagram) break;
        if (from == _server)
            ReceiveDatagram(*datagram, now);
        else
            _dropped++;
    }
    if (_ended || !_stream || !_stream->Heard()) return;

    if (!_connected) {
        _connected = true;
        _owner.onClientConnected();
    }
    DeliverInbox();
    if (_stream->Ended()) End(_stream->Fault());
}

void StreamClient::ReceiveDatagram(std::span<const uint8_t> datagram, double now) {
    if (_stream) {
        if (!_stream->Receive(datagram, now)) _dropped++;
        return;
    }
    auto answer = Handshake::Read(datagram);
    if (!answer || answer->kind != Handshake::Cookie || answer->number != _number) {
        _dropped++;
        return;
    }
    _stream = std::make_unique<ReliableStream>(answer->Key(), now, _timeout);
    _askAt = now;
    _asked = 0;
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
        if (_stream->Ended()) End(_stream->Fault());
        return;
    }
    if (_giveUpAt < 0) _giveUpAt = now + _connectTimeout;
    if (now >= _giveUpAt && _askedInAll >= FewQuestions) {
        End(fmt::format("no answer from {}:{}", _server.Host(), _server.port));
        return;
    }
    if (now < _askAt) return;
    _askAt = now + AskAgainAfter;
    ++_askedInAll;
    if (_stream && _asked++ == MostQuestions) _stream = nullptr; // the server may have begun anew meanwhile
    Handshake question{Handshake::Hello, _number};
    if (_stream) question = {Handshake::Connect, _stream->Key().a, _stream->Key().b};
    _sendDatagram(question.Write().Written());
}

void StreamClient::Disconnect(double now) {
    if (_ended) return;
    if (_stream) _stream->Close(now, _sendDatagram);
    _ended = true;
    if (_connected) _owner.onClientDisconnected();
}

void StreamClient::End(const std::string& fault) {
    if (_ended) return;
    _ended = true;
    if (!fault.empty()) _owner.onClientError(fault);
    _owner.onClientDisconnected();
}
