// The platform's leaderboards, for this machine's player: scores go up, and menus read the rankings. Only one upload
// and one read run at a time. Others wait; of the uploads, only each board's best.
#pragma once

#include "engine/objects/Event.h"
#include "engine/services/PlayersPlatform.h"

#include <string>
#include <vector>

namespace SteamLeaderboards {

void SubmitBest(const std::string& board, int score, bool lowerIsBetter, std::vector<int32_t> details = {});
void SyncLifetime(); // totals over all games go to boards of their own

// How an upload ended.
Event<const std::string& /*board*/, int /*score*/, bool /*changed*/, int /*rank in the world*/>& Uploaded();
Event<const std::string& /*board*/>& UploadFailed();

enum class Scope { Global, AroundMe, Friends, Me };
struct ReadResult {
    bool ok = false;
    std::vector<BoardEntry> entries;
    int total = 0; // entries on the whole board
};
// Answers in a later frame, or at once without a platform.
void ReadEntries(const std::string& board, Scope scope, int count,
                 std::function<void(const ReadResult&)> done);
}
