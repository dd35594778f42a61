// Now and then, each side sends the other a ping with its own time, and the answer returns it along with the
// other's time. That gives the round trip and, half of it later, the other's clock. Of the last few answers,
// the fastest is the most accurate.
#include "engine/net/NetworkClock.h"

#include "engine/data/Wire.h"
#include "engine/net/Connection.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/SessionMessages.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <algorithm>
#include <cmath>
#include <deque>

namespace {

constexpr double PingInterval = 1, FirstPingInterval = 0.1; // between pings, and between the first ones
constexpr size_t Samples = 10;
constexpr double Glide = 0.1; // how much faster or slower the clock runs until it is right
constexpr double Jump = 0.5;  // an error larger than this is corrected at once, if it means going forwards

struct Sample {
    double roundTrip, offset;
};

struct ClockState {
    std::deque<Sample> samples;
    double offset = 0; // from this peer's clock to the server's
    double lastPing = -1e9;
};
PeerLocal<ClockState> s_clock;

double BestOffset() {
    auto best = std::min_element(s_clock->samples.begin(), s_clock->samples.end(),
                                 [](auto& a, auto& b) { return a.roundTrip < b.roundTrip; });
    return best->offset;
}
}

namespace Network {
double Time() { return ::Time::Unscaled() + (NetworkServer::IsActive() ? 0 : s_clock->offset); }

double PredictedTime() {
    return Time() + (NetworkClient::IsActive() ? NetworkClient::Server().RoundTrip() / 2 : 0);
}

bool TimeIsKnown() { return NetworkServer::IsActive() || !s_clock->samples.empty(); }

double RequestTime(double stamp) {
    double now = Time();
    return stamp >= now - 1 && stamp <= now ? stamp : now;
}
}

void NetworkClock::Reset() { *s_clock = {}; }

void NetworkClock::Receive(Connection& from, MessageId id, WireReader& reader) {
    double sent = reader.Double(), now = Time::Unscaled();
    if (id == SessionMessage::Ping) {
        WireWriter answer;
        answer.Fixed16(SessionMessage::Pong);
        answer.Double(sent);
        answer.Double(now);
        from.Write(answer.bytes, Channel::Unreliable);
        return;
    }
    double theirs = reader.Double(), roundTrip = now - sent;
    constexpr double Longest = 1e9; // seconds; no program runs for longer
    if (roundTrip < 0 || roundTrip > 10 || std::abs(theirs) > Longest) return;
    from._roundTrip =
        from._roundTrip == 0 ? roundTrip : from._roundTrip + (roundTrip - from._roundTrip) * 0.2;
    if (NetworkServer::IsActive()) return;

    ClockState& clock = *s_clock;
    bool first = clock.samples.empty();
    clock.samples.push_back({roundTrip, theirs + roundTrip / 2 - now});
    if (clock.samples.size() > Samples) clock.samples.pop_front();
    if (first) clock.offset = BestOffset();
}

void NetworkClock::Advance() {
    ClockState& clock = *s_clock;
    if (clock.samples.empty()) return;
    double error = BestOffset() - clock.offset, most = Glide * double(Time::UnscaledDelta());
    clock.offset += error > Jump ? error : std::clamp(error, -most, most);
}

void NetworkClock::SendPings() {
    ClockState& clock = *s_clock;
    double now = Time::Unscaled();
    if (now - clock.lastPing <
        (clock.samples.size() < Samples && !NetworkServer::IsActive() ? FirstPingInterval : PingInterval))
        return;
    clock.lastPing = now;
    WireWriter ping;
    ping.Fixed16(SessionMessage::Ping);
    ping.Double(now);
    for (Connection* connection : NetworkServer::Connections())
        if (!connection->IsLocal()) connection->Write(ping.bytes, Channel::Unreliable);
    if (NetworkClient::IsConnected() && !NetworkServer::IsActive())
        NetworkClient::Server().Write(ping.bytes, Channel::Unreliable);
}

static FrameHook s_advance(FrameStep::Clocks, "Network clock", &NetworkClock::Advance);
static FrameHook s_ping(FrameStep::Send, "Network clock", &NetworkClock::SendPings);
