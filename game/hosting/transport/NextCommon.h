// What both ends of a link have in common. A message travels as its bytes, with its channel behind the last one.
#pragma once

#include "engine/services/PlayersPlatform.h"

namespace NextCommon {
constexpr int MAX_MESSAGES = 256; // taken from one link in a frame
constexpr int OrdinaryEnd = 1000; // the reason given when the game itself ends a link

LinkOptions ConnectionOptions();

struct Received {
    std::span<const uint8_t> data;
    int channel;
};
// None for a message without a channel.
std::optional<Received> ProcessMessage(const std::vector<uint8_t>& message);

inline bool HasEnded(const LinkChange& change) {
    return change.state == LinkState::ClosedByPeer || change.state == LinkState::Broken;
}
// Ends that nobody wished for are worth a warning. `side` is "client" or "host".
void LogAbnormalEnd(const char* side, const LinkChange& change);
}
