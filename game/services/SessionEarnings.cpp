/*
 * Limits what a session can add to this player's stats, achievements and boards. ReadLimits starts
 * afresh whenever a client starts, and the other functions compare with what it has read. Only
 * Take changes anything afterwards: it uses up an allowance that grows with time.
 */
#include "game/services/SessionEarnings.h"

#include "engine/data/Json.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/session/SessionOrder.h"

#include <algorithm>
#include <map>

namespace {
struct Earnings {
    Json limits, achievements; // null in content without any: then everything is possible
    double since = 0;
    // What Take has handed out of each stat since then.
    std::map<std::string, double> taken;
};
PeerLocal<Earnings> s_earnings;

void ReadLimits() {
    *s_earnings = {.since = Time::Unscaled()};
    std::string file = Assets::FindFile("Data/platform", {".json"});
    // The limits stay null here, which the functions below take as no limits at all.
    if (file.empty()) return;
    Json content = Json::Load(file);
    Assets::InFile(file, [&] {
        content.CheckKeys("platform", {"achievements", "stats", "floatStats", "boards", "boardsOfTimes",
                                       "displays", "session"});
        if (const Json* session = content.Find("session"))
            session->CheckKeys("session", {"mostInAnHour", "masks", "scores"});
    });
    s_earnings->limits = content["session"];
    s_earnings->achievements = content["achievements"];
}
SessionHook s_readLimits(SessionStep::ClientStart, "SessionEarnings", &ReadLimits);
}

double SessionEarnings::Take(const std::string& stat, double amount) {
    if (s_earnings->limits.IsNull()) return amount;
    const Json& mostInAnHour = s_earnings->limits["mostInAnHour"][stat];
    if (!mostInAnHour.IsNumber()) return 0;
    // Starts at 1, so a whole hour's amount is available at once. With 100 an hour, 150 are
    // allowed after 30 minutes; if 120 are taken, a request for 50 gets 30.
    double hours = 1 + (Time::Unscaled() - s_earnings->since) / 3600;
    double& taken = s_earnings->taken[stat];
    // The inner maximum keeps the upper bound from falling below 0, which std::clamp requires.
    // Negative amounts become 0.
    double given = std::clamp(amount, 0.0, std::max(mostInAnHour.AsReal() * hours - taken, 0.0));
    taken += given;
    return given;
}

bool SessionEarnings::HasAchievement(const std::string& id) {
    const Json& all = s_earnings->achievements;
    return all.IsNull() ||
           std::ranges::any_of(all.Elements(), [&](const Json& each) { return each.AsText() == id; });
}

bool SessionEarnings::HasBits(const std::string& maskStat, const std::string& countStat, int32_t bits) {
    if (s_earnings->limits.IsNull()) return true;
    const Json& mask = s_earnings->limits["masks"][maskStat];
    // No bit may lie outside the mask's own: with 7 allowed, 4 passes and 8 doesn't.
    return mask.IsObject() && mask["count"].AsText() == countStat && (bits & ~mask["bits"].AsInteger()) == 0;
}

bool SessionEarnings::CanReach(const std::string& board, int32_t score) {
    if (s_earnings->limits.IsNull()) return true;
    const Json& range = s_earnings->limits["scores"][board];
    // Both ends belong to the range, and a board without one is refused.
    return range.IsObject() && score >= range["least"].AsInteger() && score <= range["most"].AsInteger();
}
