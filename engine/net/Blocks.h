// How messages travel over a transport. All that one side sends reliably in one frame is a block, and the
// other side handles it whole: nobody sees half of a frame.
//
//     block:   messages behind each other, each with its length before it
//     piece:   one byte, 1 for the block's last piece, else 0; then as much of the block as fits
//     message: 16-bit id, then its payload
//
// Unreliable messages travel in the same form, as many in one datagram as fit, without the leading byte.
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

// Calls `handle` for each message of a block. Throws WireError at the first that cannot be told apart.
void ForEachMessage(ByteSpan block, const std::function<void(ByteSpan message)>& handle);

// What waits to be sent to one peer.
class Outbox {
public:
    void Add(ByteSpan message, Channel channel);
    // Blocks that were put together elsewhere.
    void AddBlock(ByteSpan block) { _block.insert(_block.end(), block.begin(), block.end()); }
    void Flush(Transport& transport, const std::function<void(ByteSpan, int channel)>& send);

private:
    ByteBuffer _block;
    std::vector<ByteBuffer> _unreliable;
};

// Puts the pieces of blocks together again.
class Inbox {
public:
    explicit Inbox(size_t largestBlock) : _largestBlock(largestBlock) {}

    // Whether the piece completes a block, which then stands in `block`. Throws WireError when a block
    // grows too large.
    bool Add(ByteSpan piece, ByteBuffer& block);

private:
    size_t _largestBlock;
    ByteBuffer _pending;
};
