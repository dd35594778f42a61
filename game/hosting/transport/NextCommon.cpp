/*
 * Keeps the link settings, the message layout and the logging of ends the same for client and
 * host.
 */
#include "game/hosting/transport/NextCommon.h"

#include "engine/base/Log.h"

#include <algorithm>

LinkOptions NextCommon::ConnectionOptions() {
    return {.sendBufferBytes = 4 << 20, .connectedTimeout = 30'000, .initialTimeout = 55'000};
}

std::optional<NextCommon::Received> NextCommon::ProcessMessage(const std::vector<uint8_t>& message) {
    if (message.empty()) return {};
    // The bytes 7, 8, 1 become data 7, 8 on channel 1. The span points into the message, which
    // must outlive the result.
    return Received{{message.data(), message.size() - 1}, message.back()};
}

void NextCommon::LogAbnormalEnd(const char* side, const LinkChange& change) {
    constexpr int lastOwnReason = 2999; // the game's own reasons start at OrdinaryEnd
    bool isBroken = change.state == LinkState::Broken;
    // A peer's close with a code from 1000 to 2999 is intended; a broken link is logged whatever
    // its code.
    if (!isBroken && change.endReason >= OrdinaryEnd && change.endReason <= lastOwnReason) return;
    std::string text = change.endText;
    // Keeps the entry on one log line.
    std::replace(text.begin(), text.end(), '\n', ' ');
    LogWarning("[NetEnd] {}: {}, code {} | {}", side,
               isBroken ? "problem detected locally" : "closed by peer", change.endReason, text);
}
