// The platform's leaderboards, as this machine's player meets them: scores go up, and menus read who stands where.
// One upload and one read are on their way at a time; more of them wait, uploads only the best of each board.
#pragma once

#include "engine/objects/Event.h"
#include "engine/services/PlayersPlatform.h"

#include <string>
#include <vector>

namespace SteamLeaderboards {

void SubmitBest(const std::string& board, int score, bool lowerIsBetter, std::vector<int32_t> details = {});
void SyncLifetime(); // what was counted in all games goes to the boards of its own

// How an upload ended.
Event<const std::string& /*board*/, int /*score*/, bool /*changed*/, int /*rank in the world*/>& Uploaded();
Event<const std::string& /*board*/>& UploadFailed();

enum class Scope { Global, AroundMe, Friends, Me };
struct ReadResult {
    bool ok = false;
    std::vector<BoardEntry> entries;
    int total = 0; // entries on the whole board
};
// Answers in a later frame, or at once when there is no platform.
void ReadEntries(const std::string& board, Scope scope, int count,
                 std::function<void(const ReadResult&)> done);
}
