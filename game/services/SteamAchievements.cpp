/*
 * Enters what the server reports into the Steam stats of the player on this machine. Each message
 * is checked against SessionEarnings and then goes to Unlock, AddStat, AddFloatStat or
 * SetStatBits, which ask WhatToDo whether to enter it, let it wait or drop it. What waits is
 * merged in s_stats until OnStatsReceived sends it through the same functions again. Batched and
 * float amounts are set at once but stored later, by StoreIfDue, at the end of the session or on
 * quitting.
 */
#include "game/services/SteamAchievements.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/objects/Time.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SessionEarnings.h"
#include "game/services/SteamManager.h"
#include "game/session/SessionMessages.h"
#include "game/session/SessionOrder.h"
#include "game/settings/DebugConsole.h"

#include <bit>
#include <cmath>
#include <limits>
#include <map>
#include <set>

namespace {
constexpr double StoreInterval = 30; // seconds

// The count itself doesn't wait, only its name, because it is worked out from the whole mask when
// that is entered.
struct Bits {
    std::string countStat;
    int32_t bits = 0;
};

// Merged by name, so repeated messages don't make it longer while Steam's answer is awaited.
struct Waiting {
    std::vector<std::string> achievements; // each only once
    std::map<std::string, int32_t> stats;
    std::map<std::string, float> floatStats;
    std::map<std::string, Bits> bits;
};

struct Stats {
    // `requested` stays true from the start of a fetch unless that fails, `ready` follows once the
    // stats are here, and `listens` means that the handlers are attached.
    bool requested = false, ready = false, listens = false;
    Waiting waiting;
    std::set<std::string> unknown; // each is reported only once
    bool storePending = false;
    double nextStore = 0;
    bool harnessSuppressed = false;
    Event<> loaded;
};
PeerLocal<Stats> s_stats;

enum class Now { Enter, Wait, Drop };

// `what` is logged if it is lost for a reason that the player might want to know.
Now WhatToDo(const std::string& what) {
    const char* reason = DebugConsole::CheatsUnlocked() ? "skipped, console cheats are unlocked"
                         : !SteamManager::Platform()    ? "no Steam"
                                                        : nullptr;
    // Comes before the logging, so that suppressed amounts leave no line in the log.
    if (s_stats->harnessSuppressed) return Now::Drop;
    if (reason) {
        if (!what.empty()) LogInfo("[Achievements] {} ({})", what, reason);
        return Now::Drop;
    }
    if (s_stats->ready) return Now::Enter;
    // Does nothing while a fetch is under way. After a failed one, this is how the next amount
    // starts another.
    SteamAchievements::RequestStats();
    return Now::Wait;
}

int32_t Sum(int32_t a, int32_t b) {
    // Two 32-bit numbers can't overflow in 64 bits. The result then stops at the limit: INT32_MAX
    // + 1 stays INT32_MAX and doesn't turn negative.
    return int32_t(std::clamp<int64_t>(int64_t(a) + b, INT32_MIN, INT32_MAX));
}
// A sum that becomes infinite is brought back to the largest finite number.
float Sum(float a, float b) { return std::min(a + b, std::numeric_limits<float>::max()); }

void ReportUnknown(const std::string& name, const std::string& what) {
    if (s_stats->unknown.insert(name).second)
        LogError("[Achievements] Steam app {} doesn't know {}", SteamManager::Platform()->App(), what);
}

void OnStatsReceived(PlatformResult result) {
    Waiting& waiting = s_stats->waiting;
    if (result != PlatformResult::Ok) {
        LogError("[Achievements] Loading Steam stats failed ({}), {} pending unlocks, {} pending stats",
                 int(result), waiting.achievements.size(), waiting.stats.size());
        // What waits is kept, and the next request may try again.
        s_stats->requested = false;
        return;
    }
    // Has to be set before the calls below, or WhatToDo would make everything wait again.
    s_stats->ready = true;
    // Emptied first, so that the loops run over a list of their own which the calls can't change.
    Waiting now = std::exchange(waiting, {});
    for (const std::string& id : now.achievements) SteamAchievements::Unlock(id);
    // Whether the parts were batched isn't remembered, so each sum is stored at once.
    for (const auto& [stat, amount] : now.stats) SteamAchievements::AddStat(stat, amount, false);
    for (const auto& [stat, amount] : now.floatStats) SteamAchievements::AddFloatStat(stat, amount);
    for (const auto& [stat, bits] : now.bits) SteamAchievements::SetStatBits(stat, bits.countStat, bits.bits);
    // Raised last, so that listeners find the waiting amounts already entered.
    s_stats->loaded.Raise();
}

void OnStatsStored(PlatformResult result) {
    if (result != PlatformResult::Ok)
        LogError("[Achievements] Steam rejected the stats store ({})", int(result));
}

// Messages from the server to this player. Sums only grow, and a wrong one would spoil its stat forever.
void ListenToServer() {
    using namespace SteamAchievements;
    NetworkClient::OnMessage<AchievementMessage>(
        [](const AchievementMessage& message) {
            // Unknown ids are kept for as long as the program runs, and a host must not add to them without end.
            if (SessionEarnings::HasAchievement(message.id)) return Unlock(message.id);
            LogError("[Achievements] Data/platform has no achievement called '{}'", message.id);
        },
        Hears::Everyone);
    NetworkClient::OnMessage<StatMessage>(
        [](const StatMessage& message) {
            // Near the limit Take can return a fraction, which is cut off here: 2.5 enters 2.
            auto amount = int32_t(SessionEarnings::Take(message.stat, message.amount));
            if (amount > 0) AddStat(message.stat, amount, message.batched);
        },
        Hears::Everyone);
    NetworkClient::OnMessage<FloatStatMessage>(
        [](const FloatStatMessage& message) {
            // NaN would pass through the clamp in Take and spoil the sum that it keeps.
            if (!std::isfinite(message.amount)) return;
            auto amount = float(SessionEarnings::Take(message.stat, double(message.amount)));
            if (amount > 0) AddFloatStat(message.stat, amount);
        },
        Hears::Everyone);
    NetworkClient::OnMessage<StatBitsMessage>(
        [](const StatBitsMessage& message) {
            if (SessionEarnings::HasBits(message.maskStat, message.countStat, message.bits))
                SetStatBits(message.maskStat, message.countStat, message.bits);
        },
        Hears::Everyone);
    // Asks early, so that fewer amounts have to wait.
    RequestStats();
}
SessionHook s_listen(SessionStep::ClientStart, "SteamAchievements", &ListenToServer);
// Stores what is still pending when the session ends, without regard to the interval.
SessionHook s_store(SessionStep::ClientStop, "SteamAchievements", &SteamAchievements::StoreNow);
StartUp s_quit(StartUp::Reset, "SteamAchievements",
               [] { Peer::Quits().AddStatic(&*s_stats, &SteamAchievements::StoreNow); });
}

bool& SteamAchievements::HarnessSuppressed() { return s_stats->harnessSuppressed; }
bool SteamAchievements::StatsReady() { return s_stats->ready; }
Event<>& SteamAchievements::StatsLoaded() { return s_stats->loaded; }

void SteamAchievements::RequestStats() {
    PlayersPlatform* platform = SteamManager::Platform();
    if (s_stats->requested || !platform) return;
    // The handlers are attached once only. A second pair after a failed fetch would handle each
    // answer twice.
    if (!std::exchange(s_stats->listens, true)) {
        platform->statsFetched.AddStatic(&*s_stats, &OnStatsReceived);
        platform->statsStored.AddStatic(&*s_stats, &OnStatsStored);
    }
    // False if the fetch couldn't even begin, and then a later call may try again.
    s_stats->requested = platform->FetchStats();
    if (!s_stats->requested) LogError("[Achievements] RequestCurrentStats failed");
}

bool SteamAchievements::TryGetStat(const std::string& stat, int32_t& value) {
    PlayersPlatform* platform = SteamManager::Platform();
    // Stats count as not found until they have been fetched, so that nothing is added to a value
    // that isn't loaded yet. The result tells this apart from a real 0.
    std::optional<int> found = platform && s_stats->ready ? platform->IntStat(stat) : std::nullopt;
    value = found.value_or(0);
    return found.has_value();
}

bool SteamAchievements::TryGetStat(const std::string& stat, float& value) {
    PlayersPlatform* platform = SteamManager::Platform();
    std::optional<float> found = platform && s_stats->ready ? platform->FloatStat(stat) : std::nullopt;
    value = found.value_or(0);
    return found.has_value();
}

// Earning

void SteamAchievements::Unlock(const std::string& id) {
    Now now = WhatToDo(id + " earned");
    std::vector<std::string>& waiting = s_stats->waiting.achievements;
    // A list keeps the order in which they were earned, so duplicates have to be searched for.
    if (now == Now::Wait && std::find(waiting.begin(), waiting.end(), id) == waiting.end())
        waiting.push_back(id);
    if (now != Now::Enter) return;

    PlayersPlatform& platform = *SteamManager::Platform();
    std::optional<bool> achieved = platform.Achievement(id);
    if (!achieved) return ReportUnknown(id, "an achievement called '" + id + "'");
    // Already unlocked, perhaps in an earlier session, so there is nothing to store.
    if (*achieved) return;
    if (!platform.SetAchievement(id)) return LogError("[Achievements] Steam refused to set '{}'", id);
    // Only a definite "locked" counts here: an empty optional doesn't equal false.
    if (platform.Achievement(id) == false)
        return LogError("[Achievements] '{}' still locked after SetAchievement", id);
    if (!platform.StoreStats()) LogError("[Achievements] StoreStats refused after unlocking '{}'", id);
    LogInfo("[Achievements] Unlocked {}", id);
}

void SteamAchievements::AddStat(const std::string& stat, int32_t amount, bool batched) {
    Now now = WhatToDo(fmt::format("{} +{}", stat, amount));
    // Amounts of 2 and 3 wait as a single 5.
    if (now == Now::Wait) s_stats->waiting.stats[stat] = Sum(s_stats->waiting.stats[stat], amount);
    if (now != Now::Enter) return;

    int32_t old;
    if (!TryGetStat(stat, old)) return ReportUnknown(stat, "an INT stat called '" + stat + "'");
    PlayersPlatform& platform = *SteamManager::Platform();
    platform.SetStat(stat, Sum(old, amount));
    // The new value is set, but storing it is left to StoreIfDue, because batched amounts come
    // often.
    if (batched) {
        s_stats->storePending = true;
        return;
    }
    platform.StoreStats();
    // StoreStats sends everything that has been set, earlier batched amounts included.
    s_stats->storePending = false;
    LogInfo("[Achievements] {} {} -> {}", stat, old, Sum(old, amount));
}

void SteamAchievements::AddFloatStat(const std::string& stat, float amount) {
    // The empty text keeps dropped amounts out of the log.
    Now now = WhatToDo("");
    if (now == Now::Wait) s_stats->waiting.floatStats[stat] = Sum(s_stats->waiting.floatStats[stat], amount);
    if (now != Now::Enter) return;

    float old;
    if (!TryGetStat(stat, old)) return ReportUnknown(stat, "a FLOAT stat called '" + stat + "'");
    SteamManager::Platform()->SetStat(stat, Sum(old, amount));
    s_stats->storePending = true;
}

void SteamAchievements::SetStatBits(const std::string& maskStat, const std::string& countStat, int32_t bits) {
    Now now = WhatToDo(fmt::format("{} |= {}", maskStat, bits));
    if (now == Now::Wait) {
        Bits& waiting = s_stats->waiting.bits[maskStat];
        // The bits are joined, so 1 and then 4 wait as 5.
        waiting = {countStat, waiting.bits | bits};
    }
    if (now != Now::Enter) return;

    int32_t old, oldCount;
    // Both have to be there before either is written, or the mask and its count would no longer
    // agree.
    if (!TryGetStat(maskStat, old) || !TryGetStat(countStat, oldCount))
        return ReportUnknown(maskStat, fmt::format("INT stats called '{}' and '{}'", maskStat, countStat));
    // The count comes from the merged mask, so that a bit met twice counts once: 5 with 6 gives 7,
    // which has 3 bits. The cast is needed because std::popcount takes unsigned types only.
    int32_t merged = old | bits, count = std::popcount(uint32_t(merged));
    if (merged == old) return;
    PlayersPlatform& platform = *SteamManager::Platform();
    platform.SetStat(maskStat, merged);
    platform.SetStat(countStat, count);
    // One store for both, after both are set.
    platform.StoreStats();
    LogInfo("[Achievements] {} {} -> {}, {} = {}", maskStat, old, merged, countStat, count);
}

// Storing

void SteamAchievements::StoreIfDue() {
    // `nextStore` begins at 0, so the first pending amount is stored without delay and later ones
    // wait for the interval.
    if (s_stats->storePending && Time::Unscaled() >= s_stats->nextStore) StoreNow();
}

void SteamAchievements::StoreNow() {
    // Clears the mark and leaves if nothing was pending, so calls at the end of a session and
    // again on quitting don't store twice.
    if (!std::exchange(s_stats->storePending, false)) return;
    s_stats->nextStore = Time::Unscaled() + StoreInterval;
    if (PlayersPlatform* platform = SteamManager::Platform(); platform && s_stats->ready)
        platform->StoreStats();
}
