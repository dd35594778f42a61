#include "game/session/JoinTransfer.h"

#include "engine/objects/Time.h"

#include <algorithm>

Routine JoinTransfer::SendChunked(std::vector<uint8_t> bytes, int chunkSize,
                                  std::function<bool()> stillWanted, SendChunk sendChunk) {
    size_t size = size_t(chunkSize), total = (bytes.size() + size - 1) / size;
    float budget = float(chunkSize); // the first piece goes at once
    for (size_t i = 0; i < total;) {
        while (budget >= float(chunkSize) && i < total) {
            if (!stillWanted()) co_return;
            auto begin = bytes.begin() + ptrdiff_t(i * size);
            auto end = bytes.begin() + ptrdiff_t(std::min((i + 1) * size, bytes.size()));
            sendChunk(int(i), int(total), std::vector<uint8_t>(begin, end));
            budget -= float(end - begin);
            ++i;
        }
        if (i == total) co_return;
        co_await NextFrame{};
        budget += Time::UnscaledDelta() * BytesPerSecond;
    }
}
