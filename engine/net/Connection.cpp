#include "engine/net/Connection.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/ConnectionTraffic.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/OwnClientQueue.h"
#include "engine/objects/Time.h"

namespace {
// A client's block holds one frame's commands; the server's first one holds the whole world.
constexpr size_t LargestClientBlock = 16 * LargestFromClient, LargestServerBlock = 16 * LargestFromServer;
constexpr size_t RoomForHead = 64; // of a message: ids and the like
constexpr int MalformedLimit = 8, RefusalsTold = 20;
}

Connection::Connection(Side side, int id, std::string address, bool local)
    : id(id), address(std::move(address)),
      _traffic(std::make_unique<Traffic>(side == ToClient ? LargestClientBlock : LargestServerBlock)),
      _side(side), _local(local), _heardAt(Time::Unscaled()) {}

Connection::~Connection() = default;

void Connection::SendMessage(MessageId messageId, const Type& type, const void* message, Channel channel) {
    WireWriter writer;
    writer.references = &NetworkReferences();
    writer.Fixed16(messageId);
    type.Write(writer, message);
    Write(writer.bytes, channel);
}

void Connection::Write(ByteSpan message, Channel channel) {
    size_t largest = (_side == ToClient ? LargestFromServer : LargestFromClient) + RoomForHead;
    if (message.size() > largest)
        throw WireError(fmt::format("a message of {} bytes is larger than {}", message.size(), largest));
    if ((_joining || _holding) && channel == Channel::Reliable) return AppendMessage(_traffic->held, message);
    WriteNow(message, channel);
}

void Connection::WriteNow(ByteSpan message, Channel channel) {
    if (!IsAlive()) return;
    if (_local)
        OwnClientQueue::Add(_side, message);
    else
        _traffic->outbox.Add(message, channel);
}

void Connection::Release() {
    if (_joining || _holding || _traffic->held.empty()) return;
    ByteBuffer held;
    held.swap(_traffic->held);
    ForEachMessage(held, [&](ByteSpan message) { WriteNow(message); });
}

void Connection::Disconnect(double delay) {
    if (_local) return; // it ends with the session
    double at = Time::Unscaled() + delay;
    if (_disconnectAt < 0 || at < _disconnectAt) _disconnectAt = at;
}

double Connection::SilentFor() const { return _local ? 0 : Time::Unscaled() - _heardAt; }

void Connection::Refuse(const std::string& what, const char* reason) {
    if (++_refused > RefusalsTold) return;
    LogWarning("[NetworkServer] dropped {} of client {}: {}{}", what, id, reason,
               _refused == RefusalsTold ? "; what else it may not send is dropped silently" : "");
}

void Connection::CountMalformed(const char* reason) {
    if (_malformed == MalformedLimit) return; // it is about to be disconnected
    LogWarning("[Connection] {} sent a malformed message: {}",
               _side == ToServer ? "the server" : "client " + std::to_string(id), reason);
    if (++_malformed == MalformedLimit) Disconnect();
}
