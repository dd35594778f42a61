// Sends a large payload to one joiner in numbered pieces, within a budget that refills in real time, so that the
// joiner's live play isn't held up behind it. Each transfer has a budget of its own.
#pragma once

#include "engine/objects/Routine.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace JoinTransfer {

constexpr float BytesPerSecond = 524288;
constexpr int ChunkSize = 65536;

using SendChunk = std::function<void(int index, int total, std::vector<uint8_t> chunk)>;

// `stillWanted` is asked before each piece; if it returns false, the transfer ends. An empty payload sends nothing.
Routine SendChunked(std::vector<uint8_t> bytes, int chunkSize, std::function<bool()> stillWanted,
                    SendChunk sendChunk);
}
