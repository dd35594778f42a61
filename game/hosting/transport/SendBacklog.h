// Messages sent on one link. Reliable messages are never lost to a full buffer: they wait here, in order, until it
// has room again. A client that accepts nothing for too long is disconnected.
#pragma once

#include "engine/services/PlayersPlatform.h"

#include <deque>

class SendBacklog {
public:
    static constexpr int64_t BACKLOG_LIMIT_BYTES = 64 << 20;

    // Ok: sent, or held until later. LimitExceeded: too much is held, and the connection must end.
    PlatformResult SendOrHold(PlayersPlatform& steam, uint32_t link, std::span<const uint8_t> data,
                              int channel);
    PlatformResult Drain(PlayersPlatform& steam, uint32_t link); // once a frame
    size_t Count() const { return _messages.size(); }

private:
    static PlatformResult SendSocket(PlayersPlatform& steam, uint32_t link,
                                     const std::vector<uint8_t>& message);
    PlatformResult Hold(std::vector<uint8_t> message);

    std::deque<std::vector<uint8_t>> _messages; // as they are sent, followed by the channel
    int64_t _bytes = 0;                         // without the channels
    // Since the buffer was last full.
    double _since = 0;
    size_t _peakCount = 0;
    int64_t _peakBytes = 0;
};
