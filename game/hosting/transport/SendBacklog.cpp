/*
 * Sends messages on a link and holds reliable ones while the platform's buffer is full. SendOrHold
 * tries at once if nothing waits, otherwise it queues; Drain, called when the ends flush, sends
 * the queue from the front. Results other than Ok make the callers end the connection. One backlog
 * serves one link, since its queue and totals belong to that link.
 */
#include "game/hosting/transport/SendBacklog.h"

#include "engine/base/Log.h"
#include "engine/objects/Time.h"
#include "engine/transport/Transport.h"

#include <algorithm>

PlatformResult SendBacklog::SendSocket(PlayersPlatform& steam, uint32_t link,
                                       const std::vector<uint8_t>& message) {
    // The last byte is the channel, so a message is never empty here, and it decides whether the
    // send is reliable.
    PlatformResult result = steam.Send(link, message, message.back() != Transport::Unreliable);
    // A full buffer is no warning here, as both callers handle it.
    if (result != PlatformResult::Ok && result != PlatformResult::LimitExceeded)
        LogWarning("Send issue: {}", int(result));
    return result;
}

PlatformResult SendBacklog::SendOrHold(PlayersPlatform& steam, uint32_t link, std::span<const uint8_t> data,
                                       int channel) {
    std::vector<uint8_t> message;
    message.reserve(data.size() + 1);
    message.assign(data.begin(), data.end());
    // NextCommon::ProcessMessage takes the channel from the end again; it must fit in one byte.
    message.push_back(uint8_t(channel));
    if (channel == Transport::Unreliable) {
        PlatformResult result = SendSocket(steam, link, message);
        return result == PlatformResult::LimitExceeded ? PlatformResult::Ok
                                                       : result; // unreliable, so it can be lost
    }
    // Once a message is held, later reliable ones must queue behind it, or they would overtake it.
    if (_messages.empty()) {
        PlatformResult result = SendSocket(steam, link, message);
        if (result != PlatformResult::LimitExceeded) return result;
        // A new period of holding begins, so its start and peaks are reset for the log in Drain.
        _since = Time::Unscaled();
        _peakCount = 0, _peakBytes = 0;
        LogWarning("[VessaSteam] Steam send buffer full, holding reliable messages until it drains");
    }
    return Hold(std::move(message));
}

PlatformResult SendBacklog::Hold(std::vector<uint8_t> message) {
    // Counts the data without the channel byte: a message of 101 bytes adds 100. Drain subtracts
    // the same amount.
    _bytes += int64_t(message.size()) - 1;
    _messages.push_back(std::move(message));
    _peakCount = std::max(_peakCount, Count());
    _peakBytes = std::max(_peakBytes, _bytes);
    // Exactly the limit is still allowed. Beyond it, LimitExceeded reaches the caller, for whom it
    // means that the connection is lost.
    if (_bytes <= BACKLOG_LIMIT_BYTES) return PlatformResult::Ok;
    LogError(
        "[VessaSteam] send backlog passed {} MB after {:.1f}s — peer isn't draining, dropping the connection",
        BACKLOG_LIMIT_BYTES >> 20, Time::Unscaled() - _since);
    return PlatformResult::LimitExceeded;
}

PlatformResult SendBacklog::Drain(PlayersPlatform& steam, uint32_t link) {
    // Without this return, the message about a drained backlog would be logged at every flush.
    if (_messages.empty()) return PlatformResult::Ok;
    while (!_messages.empty()) {
        // The message leaves the queue only after it was sent, so one that meets a full buffer
        // stays first and order is kept.
        PlatformResult result = SendSocket(steam, link, _messages.front());
        if (result == PlatformResult::LimitExceeded) return PlatformResult::Ok; // the rest in the next frame
        if (result != PlatformResult::Ok) return result;
        _bytes -= int64_t(_messages.front().size()) - 1;
        _messages.pop_front();
    }
    // Reached only when the whole queue has gone out.
    LogInfo("[VessaSteam] send backlog drained after {:.1f}s (peak {} message(s), {} KB)",
            Time::Unscaled() - _since, _peakCount, _peakBytes / 1024);
    return PlatformResult::Ok;
}
