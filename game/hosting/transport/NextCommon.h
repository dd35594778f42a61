// What both ends of a link share. A message is sent as its bytes, followed by its channel.
#pragma once

#include "engine/services/PlayersPlatform.h"

namespace NextCommon {
constexpr int MAX_MESSAGES = 256; // per link and frame
constexpr int OrdinaryEnd = 1000; // the reason given when the game itself ends a link

LinkOptions ConnectionOptions();

struct Received {
    std::span<const uint8_t> data;
    int channel;
};
// Empty for a message without a channel.
std::optional<Received> ProcessMessage(const std::vector<uint8_t>& message);

inline bool HasEnded(const LinkChange& change) {
    return change.state == LinkState::ClosedByPeer || change.state == LinkState::Broken;
}
// Logs a warning if nobody intended the end. `side` is "client" or "host".
void LogAbnormalEnd(const char* side, const LinkChange& change);
}
