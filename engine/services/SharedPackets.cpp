/*
 * Sends packets over links that the first Send to a user opens and later ones reuse. _sessions
 * says which user a link belongs to and whether they're accepted; until then its messages stay in
 * the link. Update turns link changes into requests and failures and sorts messages by channel for
 * Read, so new packets show only after an Update.
 */
#include "engine/services/SharedPackets.h"

#include <algorithm>
#include <climits>

// Patient enough for players who are loading a scene.
static const LinkOptions s_options{.sendBufferBytes = 8 << 20, .connectedTimeout = 30'000};
static constexpr int LeftOnPurpose = 1; // why a link has ended; otherwise its program is gone

void SharedPackets::Start(uint64_t user) {
    _links.user = user;
    _links.Listen(s_options);
}

void SharedPackets::Stop() {
    _links.CloseAll();
    _sessions.clear();
    _received.clear();
}

// Two users can open links to each other at the same time. Each keeps to the one it used first, so that
// packets stay in order.
bool SharedPackets::Send(uint64_t user, std::span<const uint8_t> bytes, int channel) {
    Accept(user);
    auto isTheirs = [&](const auto& each) { return each.second.user == user; };
    auto session = std::find_if(_sessions.begin(), _sessions.end(), isTheirs);
    // A link opened here needs no request, so it's accepted from the start. If the connection
    // fails, the session still exists and the next Update reports the failure.
    if (session == _sessions.end())
        session = _sessions.insert({_links.Connect(user, s_options), {user, true}}).first;
    std::vector<uint8_t> message(bytes.begin(), bytes.end());
    // The channel travels as the last byte, so it has to be from 0 to 255: the packet 7 9 on
    // channel 2 becomes 7 9 2.
    message.push_back(uint8_t(channel));
    PlatformResult result = _links.Send(session->first, message);
    return result == PlatformResult::Ok || result == PlatformResult::NoConnection; // which Update reports
}

std::optional<SharedPackets::Packet> SharedPackets::Read(int channel) {
    std::deque<Packet>& waiting = _received[channel];
    if (waiting.empty()) return {};
    Packet packet = std::move(waiting.front());
    waiting.pop_front();
    return packet;
}

bool SharedPackets::Accept(uint64_t user) {
    bool isKnown = false;
    for (auto& [link, session] : _sessions) {
        if (session.user != user) continue;
        isKnown = true;
        // Answers a link once, however often the game accepts.
        if (!std::exchange(session.isAccepted, true)) _links.Accept(link);
    }
    return isKnown;
}

void SharedPackets::Close(uint64_t user) {
    std::erase_if(_sessions, [&](const auto& each) {
        if (each.second.user == user) _links.Close(each.first, LeftOnPurpose, "");
        return each.second.user == user;
    });
}

void SharedPackets::Take(uint32_t link, const Session& session) {
    if (!session.isAccepted) return;
    for (std::vector<uint8_t>& message : _links.Receive(link, INT_MAX)) {
        // Without a channel byte, back would read outside the vector.
        if (message.empty()) continue;
        int channel = message.back();
        message.pop_back();
        _received[channel].push_back({session.user, std::move(message)});
    }
}

SharedPackets::News SharedPackets::Update() {
    News news;
    for (const LinkChange& change : _links.Update()) {
        bool isOver = change.state == LinkState::ClosedByPeer || change.state == LinkState::Broken;
        if (!isOver && !_sessions.count(change.link)) {
            // Asked before the new session is added, so it tells whether the user has another link
            // already. The second Accept then answers the new one.
            bool isWelcome = Accept(change.user); // has been written to
            _sessions[change.link] = {change.user, false};
            if (isWelcome)
                Accept(change.user);
            else
                news.requests.push_back(change.user);
        }
        if (!isOver) continue;
        auto session = _sessions.extract(change.link);
        // The last messages must be taken before Close drops them.
        if (!session.empty()) Take(change.link, session.mapped());
        if (!session.empty() && change.endReason != LeftOnPurpose) news.failures.push_back(change.user);
        _links.Close(change.link, 0, "");
    }
    for (const auto& [link, session] : _sessions) Take(link, session);
    return news;
}
