// How messages travel over a transport. Everything that one side sends reliably in one frame is a block, and
// the other side handles it whole: nobody ever sees half a frame.
//
//     block:   messages one after another, each preceded by its length
//     piece:   one byte, 1 for the block's last piece, otherwise 0; then as much of the block as fits
//     message: 16-bit id, then its payload
//
// Unreliable messages are sent in the same form, as many per datagram as fit, without the leading byte.
#pragma once

#include "engine/net/Message.h"

#include <functional>
#include <span>
#include <vector>

class Transport;

using ByteSpan = std::span<const uint8_t>;
using ByteBuffer = std::vector<uint8_t>;

// The largest payload of a message from the server, and from a client.
constexpr size_t LargestFromServer = 16777216, LargestFromClient = 524288;

void AppendMessage(ByteBuffer& block, ByteSpan message);

// Calls `handle` for each message of a block. Throws WireError at the first one that can't be told from the
// next.
void ForEachMessage(ByteSpan block, const std::function<void(ByteSpan message)>& handle);

// Everything waiting to be sent to one peer.
class Outbox {
public:
    void Add(ByteSpan message, Channel channel);
    // Adds blocks that were put together elsewhere.
    void AddBlock(ByteSpan block) { _block.insert(_block.end(), block.begin(), block.end()); }
    void Flush(Transport& transport, const std::function<void(ByteSpan, int channel)>& send);

private:
    ByteBuffer _block;
    std::vector<ByteBuffer> _unreliable;
};

// Puts the pieces of blocks back together.
class Inbox {
public:
    explicit Inbox(size_t largestBlock) : _largestBlock(largestBlock) {}

    // Returns whether the piece completes a block, which is then in `block`. Throws WireError if a block
    // grows too large.
    bool Add(ByteSpan piece, ByteBuffer& block);

private:
    size_t _largestBlock;
    ByteBuffer _pending;
};
