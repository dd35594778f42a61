// What a player earns, on its way from the game to the platform.
#include "engine/base/Log.h"
#include "engine/data/Json.h"
#include "engine/services/SharedPlatform.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/services/LeaderboardIds.h"
#include "game/services/SessionEarnings.h"
#include "game/services/SteamAchievements.h"
#include "game/services/SteamLeaderboards.h"
#include "game/services/SteamManager.h"
#include "game/session/SessionOrder.h"
#include "game/settings/DebugConsole.h"

#include <cmath>
#include <doctest/doctest.h>

namespace {

// Counts how often it stores, and fails when told to.
struct Records : SharedPlatform {
    using SharedPlatform::SharedPlatform;
    int stored = 0;
    bool fails = false, isSilent = false;

    bool FetchStats() override {
        if (!fails) return SharedPlatform::FetchStats();
        // The request counts as accepted, hence the true below; the failure comes as an answer,
        // through the same event as a success would.
        AnswerLater([this] { statsFetched.Raise(PlatformResult::Failed); });
        return true;
    }
    // Counts requests, whether or not the platform then manages to store.
    bool StoreStats() override { return ++stored, SharedPlatform::StoreStats(); }
    Request FindBoard(const std::string& name, Answer<uint64_t> answer) override {
        // When silent, it still returns a request, but one that drops `answer` without calling it.
        // The caller has to notice by its own time limit.
        return isSilent ? AnswerLater([] {}) : SharedPlatform::FindBoard(name, std::move(answer));
    }
};

// One player with a peer, a platform and a log. Members are built from top to bottom: the scope
// needs the peer, and the platform needs the folder. They go in reverse, so the folder outlasts
// the platform that uses it.
struct Earner {
    TemporaryFolder folder{"records"};
    Peer peer{{}};
    Peer::Scope scope{peer};
    Records platform{folder.path};
    std::string log;
    LogListener listener{[this](LogLevel, std::string_view line) { log += std::string(line) + "\n"; }};

    Earner() {
        platform.names = PlatformNames::Load();
        REQUIRE(platform.Start());
        // This also marks the platform as asked for, so Platform() doesn't create a manager that
        // would start another one.
        SteamManager::SetPlatform(&platform);
        peer.Start();
        // Writes lines such as "SPEEDRUN_1P 7000 #1" into the same log, so one string shows
        // uploads and messages in their order.
        SteamLeaderboards::Uploaded().AddStatic(this, [this](auto& board, int score, bool, int rank) {
            log += fmt::format("{} {} #{}\n", board, score, rank);
        });
        SteamLeaderboards::UploadFailed().AddStatic(
            this, [this](auto& board) { log += fmt::format("{} failed\n", board); });
    }
    // The body runs before the members are destroyed, so the pointer is cleared while the platform
    // still exists and the peer's scope still holds.
    ~Earner() { SteamManager::SetPlatform(nullptr); }

    std::string Run(double seconds = 0.1) { // returns what was logged since the last call
        for (double t = 0; t < seconds; t += 0.02) {
            // SetPlatform creates no manager, so the platform is pumped by hand, once before each
            // frame of 0.02 s.
            platform.Pump();
            peer.Frame(0.02);
        }
        return std::exchange(log, "");
    }
    // A missing value reads as -1, so it can't be mistaken for a stat that is still 0.
    int Stat(const char* name) { return platform.IntStat(name).value_or(-1); }
};

bool Has(const std::string& text, const char* part) { return text.find(part) != std::string::npos; }
}

TEST_CASE("anything earned before the platform has sent the stats waits for them") {
    using namespace SteamAchievements;
    Earner player;
    player.platform.fails = true;
    Unlock("JACKPOT");
    AddStat("SHIFTS_WORKED", 3, false);
    // Both amounts end up in one pending entry, 3 + 4 = 7. The failure message therefore speaks of
    // 1 pending stat, a number that leaves out the float stat and the mask.
    AddStat("SHIFTS_WORKED", 4, false);
    AddFloatStat("TERRAIN_VOLUME", 0.5f);
    SetStatBits("PILLS_MASK", "PILLS_TRIED", 1);
    SetStatBits("PILLS_MASK", "PILLS_TRIED", 4);
    CHECK(Has(player.Run(), "Loading Steam stats failed (2), 1 pending unlocks, 1 pending stats"));
    CHECK(!StatsReady());

    player.platform.fails = false;
    Unlock("JACKPOT"); // asks again
    // One successful fetch is enough to apply all that was waiting, including what was earned
    // before the failure.
    std::string log = player.Run();
    CHECK(Has(log, "[Achievements] Unlocked JACKPOT"));
    CHECK(Has(log, "[Achievements] SHIFTS_WORKED 0 -> 7"));
    // The mask becomes 1 | 4 = 5. Two bits are set in it, so the stat that counts them becomes 2.
    CHECK(Has(log, "[Achievements] PILLS_MASK 0 -> 5, PILLS_TRIED = 2"));
    CHECK(player.platform.FloatStat("TERRAIN_VOLUME") == 0.5f);

    // What is already there costs nothing, and unknown names are reported once.
    int stored = player.platform.stored;
    // Bit 4 is already part of the mask 5, and the achievement is unlocked, so neither call may
    // log or store anything.
    SetStatBits("PILLS_MASK", "PILLS_TRIED", 4);
    Unlock("JACKPOT");
    CHECK(player.Run() == "");
    CHECK(player.platform.stored == stored);
    Unlock("UNKNOWN");
    Unlock("UNKNOWN");
    // The name exists, but as a float stat, so adding a whole number to it is refused like an
    // unknown name.
    AddStat("TERRAIN_VOLUME", 1, false);
    CHECK(player.Run() == "[Achievements] Steam app 1 doesn't know an achievement called 'UNKNOWN'\n"
                          "[Achievements] Steam app 1 doesn't know an INT stat called 'TERRAIN_VOLUME'\n");

    // No sum overflows.
    AddStat("DOLLARS_EARNED", INT32_MAX, false);
    // INT32_MAX + 5 has to stay at INT32_MAX instead of wrapping round to a negative total.
    AddStat("DOLLARS_EARNED", 5, false);
    CHECK(player.Stat("DOLLARS_EARNED") == INT32_MAX);
    // Twice 3e38 is 6e38, more than the largest float, about 3.4e38. The total must stop short of
    // infinity.
    for (int i = 0; i < 2; ++i) AddFloatStat("TERRAIN_VOLUME", 3e38f);
    CHECK(std::isfinite(*player.platform.FloatStat("TERRAIN_VOLUME")));
}

TEST_CASE("things that are counted all the time are stored twice a minute, and when the game ends") {
    using namespace SteamAchievements;
    Earner player;
    // The stats have to be there before the counting starts, or the first additions would only
    // wait for them.
    RequestStats();
    player.Run();
    // Adds one shell each half second and returns how many stores that caused. The last argument
    // of AddStat is true here, which lets a store wait.
    auto peel = [&](double seconds) {
        int before = player.platform.stored;
        for (double t = 0; t < seconds; t += 0.5) {
            AddStat("SHELLS_PEELED", 1, true);
            player.Run(0.5);
        }
        return player.platform.stored - before;
    };
    CHECK(peel(1) == 1); // at once after a pause
    CHECK(peel(28) == 0);
    // About 29 s have passed since the first store, so the half minute runs out once within these
    // 4 s.
    CHECK(peel(4) == 1);
    AddStat("SHELLS_PEELED", 1, true);
    int before = player.platform.stored;
    // The next regular store is still far off, and no frame runs before the check, so the
    // additional store must happen within RequestQuit itself.
    player.peer.RequestQuit();
    CHECK(player.platform.stored == before + 1);
}

TEST_CASE("scores go up once, the best of each board") {
    using namespace SteamLeaderboards;
    Earner player;
    player.Run();
    SubmitBest("REDOZEVUZUR_HIGH_SCORE", 500, false);
    SubmitBest("REDOZEVUZUR_HIGH_SCORE", 300, false);
    // With true the lowest score wins. 7000 is submitted between 9000 and 8000, so neither the
    // first nor the last submission would pass for the best.
    SubmitBest("SPEEDRUN_1P", 9000, true, {1, 2, 3, 2});
    SubmitBest("SPEEDRUN_1P", 7000, true);
    SubmitBest("SPEEDRUN_1P", 8000, true);
    std::string log = player.Run(0.5);
    CHECK(Has(log, "REDOZEVUZUR_HIGH_SCORE 500 #1"));
    CHECK(Has(log, "SPEEDRUN_1P 7000 #1"));
    CHECK(!Has(log, "300"));
    // Would match an upload of 9000 or 8000 with another speedrun line right after it: only one
    // score of this board may go up.
    CHECK(!Has(log, "000 #1\nSPEEDRUN"));

    SubmitBest("UNKNOWN", 5, false);
    // Submitted behind a board that fails, to show that the failure doesn't hold up the rest.
    SubmitBest("REDOZEVUZUR_HIGH_SCORE", 600, false);
    log = player.Run(0.5);
    CHECK(Has(log, "no such leaderboard 'UNKNOWN'"));
    CHECK(Has(log, "UNKNOWN failed"));
    CHECK(Has(log, "REDOZEVUZUR_HIGH_SCORE 600 #1"));

    // A call without an answer is given up, and the next score tries again.
    player.platform.isSilent = true;
    SubmitBest("LIFETIME_BASKETS", 7, false);
    // Starts as true, so the check below passes only if the callback has really been called with a
    // failure.
    ReadResult read{.ok = true};
    ReadEntries("LIFETIME_EARNINGS", Scope::Global, 0, [&](const ReadResult& result) { read = result; });
    // One second more than the limit of 15 s, for both the upload and the read.
    log = player.Run(16);
    CHECK(Has(log, "FindLeaderboard 'LIFETIME_BASKETS' got no reply in 15s, giving up on it"));
    CHECK(Has(log, "Read of 'LIFETIME_EARNINGS' (Global) got no reply in 15s"));
    CHECK(Has(log, "LIFETIME_BASKETS failed"));
    CHECK(!read.ok);
    player.platform.isSilent = false;
    // Lower than the 7 that was given up. It still goes up, so a score that never arrived doesn't
    // count as the best so far.
    SubmitBest("LIFETIME_BASKETS", 6, false);
    CHECK(Has(player.Run(0.5), "LIFETIME_BASKETS 6 #1"));
}

TEST_CASE("totals over all games have boards of their own") {
    using namespace SteamAchievements;
    Earner player;
    AddStat("DOLLARS_EARNED", 40, false);
    // Boards hold whole numbers: 12.9 is cut to 12, not rounded to 13. A total that is still 0,
    // like that of the baskets, isn't sent.
    AddFloatStat("TERRAIN_VOLUME", 12.9f);
    std::string log = player.Run(0.5); // as soon as the stats are there
    CHECK(Has(log, "LIFETIME_EARNINGS 40 #1"));
    CHECK(Has(log, "LIFETIME_TERRAIN_VOLUME 12 #1"));
    CHECK(!Has(log, "LIFETIME_BASKETS"));
    AddStat("DOLLARS_EARNED", 2, false);
    // Only totals that have changed go up again: 40 + 2 = 42 does, the unchanged volume doesn't.
    SteamLeaderboards::SyncLifetime();
    log = player.Run(0.5);
    CHECK(Has(log, "LIFETIME_EARNINGS 42 #1"));
    CHECK(!Has(log, "LIFETIME_TERRAIN_VOLUME"));

    // Around this player, among four others.
    std::vector<std::unique_ptr<SharedPlatform>> others;
    for (int earned : {10, 20, 50, 60}) {
        // A platform over the same folder is another player on the same boards.
        SharedPlatform& other = *others.emplace_back(std::make_unique<SharedPlatform>(player.folder.path));
        other.Start();
        other.FindBoard(LeaderboardIds::Earnings, [&, earned](const std::optional<uint64_t>& board) {
            other.UploadScore(*board, earned, false, {}, [](auto&) {});
        });
        other.Pump();
    }
    std::string ranks;
    SteamLeaderboards::ReadEntries(LeaderboardIds::Earnings, SteamLeaderboards::Scope::AroundMe, 3,
                                   [&](const SteamLeaderboards::ReadResult& result) {
                                       for (const BoardEntry& entry : result.entries)
                                           ranks += fmt::format("#{} {} ", entry.rank, entry.score);
                                       ranks += fmt::format("of {}", result.total);
                                   });
    player.Run();
    // The scores are 60, 50, 42, 20 and 10, so this player is third. Three entries around them are
    // ranks 2 to 4, while the total counts all five.
    CHECK(ranks == "#2 50 #3 42 #4 20 of 5");
}

TEST_CASE("no host can give more than a session has to give") {
    using namespace SessionEarnings;
    Earner player;
    SessionHook::Run(SessionStep::ClientStart);
    CHECK(Take("DOLLARS_EARNED", 700) == 700);
    // The first 700 were granted in full; a huge request then gets only what is left. Together
    // they are the whole allowance, and after that even 1 is refused.
    double most = 700 + Take("DOLLARS_EARNED", INT32_MAX);
    CHECK(most < 1e6);
    CHECK(Take("DOLLARS_EARNED", 1) == 0);
    // An hour fills the allowance up again, but not beyond its limit: one huge request gets the
    // same sum as before.
    player.peer.Frame(3600);
    CHECK(Take("DOLLARS_EARNED", INT32_MAX) == doctest::Approx(most));

    CHECK(HasAchievement("JACKPOT"));
    CHECK(!HasAchievement("JACKPOT2"));
    CHECK(HasBits("PILLS_MASK", "PILLS_TRIED", 1 << 6));
    // -1 has all bits set, more than the mask can have. The next two checks mix a mask with a
    // count that doesn't belong to it.
    CHECK(!HasBits("PILLS_MASK", "PILLS_TRIED", -1));
    CHECK(!HasBits("PILLS_MASK", "DOLLARS_EARNED", 1));
    CHECK(!HasBits("DOLLARS_EARNED", "PILLS_TRIED", 1));
    CHECK(CanReach("SPEEDRUN_2P", 3'600'000));
    // A speedrun is better the lower it is, so its limit lies at the bottom.
    CHECK(!CanReach("SPEEDRUN_2P", 1));
    CHECK(!CanReach("LIFETIME_EARNINGS", 5)); // follows from the totals

    // Every stat has a limit in the session.
    PlatformNames names = PlatformNames::Load();
    names.stats.insert(names.stats.end(), names.floatStats.begin(), names.floatStats.end());
    std::string all = Json::Load("content/Data/platform.json")["session"].Dump();
    // The name is searched for with its quotes, so one that is merely part of a longer name isn't
    // taken as found.
    for (const std::string& stat : names.stats) CHECK_MESSAGE(Has(all, ('"' + stat + '"').c_str()), stat);
}

TEST_CASE("nothing counts without a platform, for simulated crews, or once cheats are unlocked") {
    using namespace SteamAchievements;
    Earner player;
    RequestStats();
    player.Run();
    auto earn = [&] {
        Unlock("JACKPOT");
        AddStat("SHIFTS_WORKED", 3, false);
        AddFloatStat("TERRAIN_VOLUME", 2);
        SetStatBits("PILLS_MASK", "PILLS_TRIED", 1);
        SteamLeaderboards::SubmitBest("REDOZEVUZUR_HIGH_SCORE", 500, false);
        return player.Run(0.3);
    };
    HarnessSuppressed() = true;
    // While suppressed, an unlock doesn't even leave a line in the log.
    Unlock("JACKPOT");
    CHECK(player.Run() == "");
    HarnessSuppressed() = false;
    SteamManager::SetPlatform(nullptr);
    // Four lines for five calls: the float stat is dropped in silence.
    CHECK(earn() == "[Achievements] JACKPOT earned (no Steam)\n[Achievements] SHIFTS_WORKED +3 (no Steam)\n"
                    "[Achievements] PILLS_MASK |= 1 (no Steam)\n"
                    "[Leaderboards] REDOZEVUZUR_HIGH_SCORE ← 500: not uploaded (no Steam)\n");
    SteamManager::SetPlatform(&player.platform);
    DebugConsole::CheatsUnlocked() = true;
    CHECK(Has(earn(), "JACKPOT earned (skipped, console cheats are unlocked)"));
    // The same platform has been counting since the start, so these two checks cover all three
    // situations.
    CHECK(player.platform.stored == 0);
    CHECK(player.platform.BoardSize(1) == 0);
}
