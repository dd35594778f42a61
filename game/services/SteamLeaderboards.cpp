/*
 * Sends scores up and reads rankings down through two separate queues, with at most one platform
 * call running for each. A frame hook gives up late calls and then starts the next ones. Both
 * sides share the map of board numbers: an unknown board is looked up by name first, and the
 * number is kept for later calls. Uploads come from SubmitBest for single scores and from
 * SyncLifetime for totals; ReadEntries fills the other queue.
 */
#include "game/services/SteamLeaderboards.h"

#include "engine/base/Log.h"
#include "engine/math/Scalar.h"
#include "engine/net/NetworkClient.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/Time.h"
#include "game/services/LeaderboardIds.h"
#include "game/services/SessionEarnings.h"
#include "game/services/SteamAchievements.h"
#include "game/services/SteamManager.h"
#include "game/session/SessionMessages.h"
#include "game/session/SessionOrder.h"
#include "game/settings/DebugConsole.h"

#include <map>

using namespace SteamLeaderboards;

namespace {
constexpr double CallTimeout = 15; // seconds
constexpr size_t MaxDetails = 8;

struct Upload {
    std::string board;
    int score = 0;
    // With keepsBest, a waiting score gives way only to a better one. Without it the newest value
    // wins, as the lifetime totals need.
    bool keepsBest = false, lowerIsBetter = false;
    std::vector<int32_t> details;
};

struct Read {
    std::string board;
    Scope scope = Scope::Global;
    int count = 0;
    std::function<void(const ReadResult&)> done;
};

struct Boards {
    std::map<std::string, uint64_t> numbers; // of boards that were asked for; 0: no such board

    std::vector<Upload> uploads; // one for each board
    std::string uploading;       // the board that the current call is about; empty: no call
    // Because the upload stays in the queue during the lookup, a better score that comes meanwhile
    // can still replace it.
    bool finding = false;        // the call asks for the board's number; the upload is still waiting
    // Entered when a score is queued, not when it has arrived, so GiveUpUpload has to take the
    // entry out again.
    std::map<std::string, int> bestSent, lifetimeSent; // since the start: nothing goes up twice
    PlayersPlatform::Request uploadCall = 0;
    double uploadSince = 0;
    Event<const std::string&, int, bool, int> uploaded;
    Event<const std::string&> uploadFailed;

    std::vector<Read> reads;
    std::optional<Read> reading;
    PlayersPlatform::Request readCall = 0;
    // Set once, when the read leaves the queue, so its lookup and download share one time limit.
    // An upload's clock starts anew for each of its two calls.
    double readSince = 0;
};
PeerLocal<Boards> s_boards;

// The names stand in the order of the enum Scope, whose value is the index; a new scope needs its
// name at the same place.
const char* NameOf(Scope scope) {
    constexpr const char* names[] = {"Global", "AroundMe", "Friends", "Me"};
    return names[int(scope)];
}

// The platform's reply about a board; false if there was none.
bool Learn(const std::string& board, const std::optional<uint64_t>& number, const char* dropped) {
    // No number means that the call itself failed. That isn't remembered, so the next use of the
    // board asks again.
    if (!number) {
        LogWarning("[Leaderboards] FindLeaderboard '{}' failed, {} dropped", board, dropped);
        return false;
    }
    // A 0 is remembered too, and still counts as a reply: callers have to check for it. Only the
    // first entry for a board succeeds, so the error is logged once even if an upload and a read
    // both ask.
    if (s_boards->numbers.emplace(board, *number).second && *number == 0)
        LogError("[Leaderboards] no such leaderboard '{}'", board);
    return true;
}

// Uploads

bool Skip(const std::string& what) {
    const char* reason = DebugConsole::CheatsUnlocked() ? "not uploaded, console cheats are unlocked"
                         : !SteamManager::Platform()    ? "not uploaded (no Steam)"
                                                        : nullptr;
    if (reason) LogInfo("[Leaderboards] {}: {}", what, reason);
    // True if there is a reason to skip.
    return reason;
}

// Keeps one waiting upload for each board. If 500 waits and higher is better, 300 is dropped and
// 700 takes its place in the queue; if lower is better, 42 replaces 50. A score already handed to
// the platform is no longer in this list, so a newer one queues up behind it.
void Enqueue(Upload upload) {
    for (Upload& queued : s_boards->uploads) {
        if (queued.board != upload.board) continue;
        bool beats = upload.lowerIsBetter ? upload.score < queued.score : upload.score > queued.score;
        if (beats || !upload.keepsBest) queued = std::move(upload);
        return;
    }
    s_boards->uploads.push_back(std::move(upload));
}

// The next score for this board, or the next SyncLifetime, tries again.
void GiveUpUpload() {
    // The current upload is cleared before the event is raised, so a listener may submit again.
    std::string board = std::exchange(s_boards->uploading, "");
    // During a lookup the failed upload is still queued and would start again at the next pump.
    // After a lookup, whatever is queued for this board is a newer score, and stays.
    if (s_boards->finding)
        std::erase_if(s_boards->uploads, [&](const Upload& each) { return each.board == board; });
    s_boards->bestSent.erase(board);
    s_boards->lifetimeSent.erase(board);
    s_boards->uploadFailed.Raise(board);
}

void OnUploaded(int score, const std::optional<UploadedScore>& result) {
    if (!result) {
        LogWarning("[Leaderboards] Upload to '{}' failed", s_boards->uploading);
        return GiveUpUpload();
    }
    std::string board = std::exchange(s_boards->uploading, "");
    LogInfo("[Leaderboards] {} <- {} ({}, #{})", board, score, result->changed ? "now" : "unchanged",
            result->rank);
    s_boards->uploaded.Raise(board, score, result->changed, result->rank);
}

// Works in two steps for a board whose number isn't known: the first pass only asks for the
// number, and after the reply a later pass finds it in the map and sends the score. The loop goes
// on by itself past boards that don't exist.
void PumpUploads() {
    std::vector<Upload>& queue = s_boards->uploads;
    while (s_boards->uploading.empty() && !queue.empty()) {
        PlayersPlatform* platform = SteamManager::Platform();
        // Asked again here, because cheats may have been unlocked or the platform gone since the
        // score was queued.
        if (DebugConsole::CheatsUnlocked() || !platform) {
            LogInfo("[Leaderboards] {} uploads dropped", queue.size());
            return queue.clear();
        }
        std::string board = queue.front().board;
        auto known = s_boards->numbers.find(board);
        s_boards->finding = known == s_boards->numbers.end();
        s_boards->uploadSince = Time::Unscaled();
        if (s_boards->finding) {
            // Set before the call, so that even a reply from within it finds the right board and
            // can clear it.
            s_boards->uploading = board;
            s_boards->uploadCall = platform->FindBoard(board, [board](const std::optional<uint64_t>& number) {
                Learn(board, number, "upload") ? s_boards->uploading.clear() : GiveUpUpload();
            });
            return;
        }
        // Taken out of the queue before sending, so that a later score for this board gets an
        // entry of its own and isn't compared with one that is already on its way.
        Upload next = std::move(queue.front());
        queue.erase(queue.begin());
        if (known->second == 0) {
            s_boards->uploadFailed.Raise(board);
            continue;
        }
        s_boards->uploading = board;
        s_boards->uploadCall =
            platform->UploadScore(known->second, next.score, next.keepsBest, next.details,
                                  [score = next.score](auto& result) { OnUploaded(score, result); });
    }
}

// Reading

void Finish(ReadResult result) {
    // The read is moved out first. Its callback can then ask for another one, and it is called
    // once for each read.
    Read read = *std::exchange(s_boards->reading, {});
    if (read.done) read.done(result);
}

// Needs a current read, a platform and a number other than 0; PumpReads sees to all three before
// it comes here.
void Download(uint64_t number) {
    const Read& read = *s_boards->reading;
    PlayersPlatform& platform = *SteamManager::Platform();
    auto answer = [number](const std::optional<std::vector<BoardEntry>>& entries) {
        const Read& read = *s_boards->reading;
        if (!entries) {
            LogWarning("[Leaderboards] Read of '{}' ({}) failed", read.board, NameOf(read.scope));
            return Finish({});
        }
        ReadResult result{true, *entries, SteamManager::Platform()->BoardSize(number)};
        // The details of each entry are cut to the same eight that SubmitBest allows.
        for (BoardEntry& entry : result.entries)
            entry.details.resize(std::min(entry.details.size(), MaxDetails));
        Finish(std::move(result));
    };
    // The player's own place is offset 0 and counts as one entry. A count of 10 asks for -5 to 4,
    // a count of 5 for -2 to 2, and a count of 1 for 0 to 0.
    int before = read.count / 2;
    switch (read.scope) {
    case Scope::Me: s_boards->readCall = platform.ReadBoardOf(number, {platform.User()}, answer); break;
    // The count isn't used for friends.
    case Scope::Friends:
        s_boards->readCall = platform.ReadBoard(number, BoardRange::Friends, 0, 0, answer);
        break;
    case Scope::AroundMe:
        s_boards->readCall =
            platform.ReadBoard(number, BoardRange::AroundUser, -before, read.count - before - 1, answer);
        break;
    case Scope::Global:
        // Ranks start at 1, so a count of 10 asks for 1 to 10.
        s_boards->readCall = platform.ReadBoard(number, BoardRange::Global, 1, read.count, answer);
    }
}

void PumpReads() {
    std::vector<Read>& queue = s_boards->reads;
    while (!s_boards->reading && !queue.empty()) {
        s_boards->reading = std::move(queue.front());
        queue.erase(queue.begin());
        s_boards->readSince = Time::Unscaled();
        // This refers to the name inside the current read, which Finish takes away. The lookup's
        // callback therefore holds a copy.
        const std::string& board = s_boards->reading->board;
        PlayersPlatform* platform = SteamManager::Platform();
        auto known = s_boards->numbers.find(board);
        if (!platform || (known != s_boards->numbers.end() && known->second == 0))
            Finish({});
        else if (known != s_boards->numbers.end())
            Download(known->second);
        else
            s_boards->readCall = platform->FindBoard(board, [board](const std::optional<uint64_t>& number) {
                // Unlike an upload, a read goes on to its download right from the reply, without
                // waiting for the next frame.
                Learn(board, number, "read") && *number != 0 ? Download(*number) : Finish({});
            });
    }
}

// Each frame

void CheckTimeouts() {
    auto isLate = [](double since) { return Time::Unscaled() - since > CallTimeout; };
    PlayersPlatform* platform = SteamManager::Platform();
    if (!s_boards->uploading.empty() && isLate(s_boards->uploadSince)) {
        // Cancelling comes before giving up, because the callbacks work on whatever is current
        // when they run and would take the next upload for their own. The same holds for reads
        // below.
        if (platform) platform->Cancel(s_boards->uploadCall);
        LogWarning("[Leaderboards] {} '{}' got no reply in {}s, giving up on it",
                   s_boards->finding ? "FindLeaderboard" : "Upload to", s_boards->uploading, CallTimeout);
        GiveUpUpload();
    }
    if (s_boards->reading && isLate(s_boards->readSince)) {
        if (platform) platform->Cancel(s_boards->readCall);
        LogWarning("[Leaderboards] Read of '{}' ({}) got no reply in {}s, giving up on it",
                   s_boards->reading->board, NameOf(s_boards->reading->scope), CallTimeout);
        Finish({});
    }
}

// Timeouts are checked before the pumps, so a queue that was stuck can start its next call in the
// same frame.
FrameHook s_pump(FrameStep::Update, "SteamLeaderboards", [] {
    SteamAchievements::StoreIfDue();
    CheckTimeouts();
    PumpUploads();
    PumpReads();
});

// When the stats are ready after a SyncLifetime that came too early, this runs it again.
StartUp s_start(StartUp::Reset, "SteamLeaderboards",
                [] { SteamAchievements::StatsLoaded().AddStatic(&*s_boards, &SyncLifetime); });

SessionHook s_hearScores(SessionStep::ClientStart, "SteamLeaderboards", [] {
    NetworkClient::OnMessage<LeaderboardScoreMessage>(
        [](const LeaderboardScoreMessage& message) {
            // The host names both board and score, so a score must be positive and within what
            // SessionEarnings allows before it is submitted in this player's name.
            if (message.score > 0 && SessionEarnings::CanReach(message.board, message.score))
                SubmitBest(message.board, message.score, message.lowerIsBetter,
                           message.details.value_or(std::vector<int32_t>()));
        },
        Hears::Everyone);
    NetworkClient::OnMessage<LeaderboardSyncMessage>([](auto&) { SyncLifetime(); }, Hears::Everyone);
});
SessionHook s_stopBoards(SessionStep::ClientStop, "SteamLeaderboards",
                         &SyncLifetime); // the stats are stored by now
}

Event<const std::string&, int, bool, int>& SteamLeaderboards::Uploaded() { return s_boards->uploaded; }
Event<const std::string&>& SteamLeaderboards::UploadFailed() { return s_boards->uploadFailed; }

void SteamLeaderboards::SubmitBest(const std::string& board, int score, bool lowerIsBetter,
                                   std::vector<int32_t> details) {
    if (Skip(fmt::format("{} ← {}", board, score))) return;
    auto best = s_boards->bestSent.find(board);
    // Where higher is better, a score must top the last one queued: after 700, both 650 and 700
    // stop here. Where lower is better, only Enqueue compares.
    if (!lowerIsBetter && best != s_boards->bestSent.end() && best->second >= score) return;
    s_boards->bestSent[board] = score;
    details.resize(std::min(details.size(), MaxDetails));
    Enqueue({board, score, true, lowerIsBetter, std::move(details)});
}

void SteamLeaderboards::SyncLifetime() {
    static constexpr struct {
        const char *board, *stat;
        // Must match the type that the platform has for the stat, as it picks the overload of
        // TryGetStat; with the wrong one the read fails and the board is left out.
        bool isFloat = false;
    } mirrors[] = {{LeaderboardIds::Earnings, "DOLLARS_EARNED"},
                   {LeaderboardIds::DreamEggs, "DREAM_EGGS"},
                   {LeaderboardIds::ShellsPeeled, "SHELLS_PEELED"},
                   {LeaderboardIds::TerrainVolume, "TERRAIN_VOLUME", true},
                   {LeaderboardIds::Baskets, "BASKETS_SCORED"}};
    if (Skip("lifetime boards")) return;
    if (!SteamAchievements::StatsReady()) return SteamAchievements::RequestStats(); // which calls this again
    // Stores what is still waiting before the totals are read.
    SteamAchievements::StoreNow();
    for (const auto& [board, stat, isFloat] : mirrors) {
        int32_t value = 0;
        float measure = 0;
        if (!(isFloat ? SteamAchievements::TryGetStat(stat, measure)
                      : SteamAchievements::TryGetStat(stat, value))) {
            LogError("[Leaderboards] Can't read stat '{}' for board '{}' (expected {})", stat, board,
                     isFloat ? "FLOAT" : "INT");
            continue;
        }
        // Boards take whole numbers, so 12.9 goes up as 12, and nothing new is sent until the stat
        // reaches 13.
        if (isFloat) value = FloorToInt(measure);
        auto sent = s_boards->lifetimeSent.find(board);
        // Totals below 1 are left out, and so is a value equal to the last one queued.
        if (value < 1 || (sent != s_boards->lifetimeSent.end() && sent->second == value)) continue;
        s_boards->lifetimeSent[board] = value;
        Enqueue({board, value, false, false, {}});
    }
}

void SteamLeaderboards::ReadEntries(const std::string& board, Scope scope, int count,
                                    std::function<void(const ReadResult&)> done) {
    // A count of 0 or less becomes 1, since Download would otherwise ask for a range that ends
    // before it starts.
    if (SteamManager::Platform())
        s_boards->reads.push_back({board, scope, std::max(count, 1), std::move(done)});
    else if (done)
        done({});
}
