/*
 * Packs messages into datagrams and blocks, and puts blocks together again. Outbox collects
 * messages until Flush hands them to `send`, unreliable ones first; Inbox gathers the reliable
 * pieces on the other side, and ForEachMessage then takes a finished block apart.
 */
#include "engine/net/Blocks.h"

#include "engine/data/Wire.h"
#include "engine/transport/Transport.h"

#include <algorithm>

void AppendMessage(ByteBuffer& block, ByteSpan message) {
    WireWriter length;
    length.VarUint(message.size());
    block.insert(block.end(), length.bytes.begin(), length.bytes.end());
    block.insert(block.end(), message.begin(), message.end());
}

// Messages before a malformed one have already been handled when it throws.
void ForEachMessage(ByteSpan block, const std::function<void(ByteSpan)>& handle) {
    WireReader reader(block);
    while (reader.Remaining()) handle(reader.Raw(reader.VarUint()));
}

void Outbox::Add(ByteSpan message, Channel channel) {
    if (channel == Channel::Reliable) return AppendMessage(_block, message);
    AppendMessage(_unreliable.emplace_back(), message);
}

void Outbox::Flush(Transport& transport, const std::function<void(ByteSpan, int)>& send) {
    // Each datagram gets as many unreliable messages as fit. A message that is too large for any is sent
    // reliably.
    size_t largest = size_t(transport.GetMaxPacketSize(Transport::Unreliable));
    ByteBuffer datagram;
    std::vector<ByteBuffer> unreliable;
    // Taken out first, so that a message added during `send` can't disturb the loop.
    unreliable.swap(_unreliable);
    for (const ByteBuffer& message : unreliable) {
        if (message.size() > largest) {
            // It already has its length in front, so it can join the block, which goes out further
            // down in this same call.
            AddBlock(message);
            continue;
        }
        // The datagram can't be empty here, since the message fits into one by itself.
        if (datagram.size() + message.size() > largest) {
            send(datagram, Transport::Unreliable);
            datagram.clear();
        }
        datagram.insert(datagram.end(), message.begin(), message.end());
    }
    if (!datagram.empty()) send(datagram, Transport::Unreliable);

    // The transport can report a lost connection while it sends, so data that is being sent is no longer kept
    // here.
    ByteBuffer block, piece;
    block.swap(_block);
    // One byte is for the mark. With packets of 1000 bytes, a block of 2500 becomes pieces of 999,
    // 999 and 502, marked 0, 0 and 1. An empty block sends nothing.
    size_t room = size_t(transport.GetMaxPacketSize(Transport::Reliable)) - 1;
    for (size_t at = 0; at < block.size(); at += room) {
        size_t size = std::min(room, block.size() - at);
        piece.assign(1, at + size == block.size());
        piece.insert(piece.end(), block.begin() + ptrdiff_t(at), block.begin() + ptrdiff_t(at + size));
        send(piece, Transport::Reliable);
    }
}

bool Inbox::Add(ByteSpan piece, ByteBuffer& block) {
    if (piece.empty()) throw WireError("a piece of a block is empty");
    // Checked before anything is copied, so that a peer that never ends its block can't fill the
    // memory.
    if (_pending.size() + piece.size() > _largestBlock) throw WireError("a block is too large");
    _pending.insert(_pending.end(), piece.begin() + 1, piece.end());
    if (piece[0] == 0) return false;
    block.clear();
    // Leaves _pending empty for the next block.
    block.swap(_pending);
    return true;
}
