// The report that a session writes about itself for the game's developers: how long it was played and by how many, how
// smoothly, what went wrong, and how far the crew's work orders have come. PlaytestUploader keeps and sends it.
#pragma once

#include "engine/data/Type.h"

#include <optional>
#include <string_view>

// What the host's sessions in one world have in common.
struct PlaytestSaveData {
    std::string saveId;
    float playSeconds = 0;
    int32_t stepIndex = -1;
    float stepSeconds = 0; // on that step
    RECORD(PlaytestSaveData);
};

namespace PlaytestReport {

struct Report;

void BeginHost(bool newGame);
void BeginClient();
void ConnectFailed(); // a client that couldn't join leaves no report; the next report counts it
void End(std::string_view reason);
void Suppress();       // this session's report is neither kept nor sent
void NoteCheatState(); // the developers' commands may have been unlocked

bool Recording();
bool IsHost(); // a report is running, and this peer is the server

// For the uploader. Snapshot returns the running report, or null if there is nothing to write.
void Tick(); // each frame
const Report* Snapshot();

// For saves. A world without a record gets a new one.
std::optional<PlaytestSaveData> ServerCollectSaveData();
void ServerLoadSaveData(const std::optional<PlaytestSaveData>& data);
// The world was rolled back to its last "checkpoint", or to the "baseline" of its first day.
void ServerRolledBack(const std::optional<PlaytestSaveData>& data, std::string_view kind);

// What happens in the game, reported by the code that does it, on any peer and at any time. Only finished steps leave a
// trace.
void StepFinished(int index, std::string_view key, std::string_view verb, int target, std::string_view how);
inline void WarningRaised(std::string_view /*puzzle*/, int /*difficulty*/, int /*calmStep*/) {}
inline void WarningEnded(std::string_view /*outcome*/) {}
inline void EventBegan(std::string_view /*id*/, std::string_view /*source*/) {}
inline void EventEnded(std::string_view /*id*/, std::string_view /*reason*/) {}
inline void Healed(int /*pockets*/) {}
inline void TentacleGrab() {}
inline void TentacleSwallow() {}
inline void PeelHit() {}
inline void SealedShellHit() {}
inline void Dislodged() {}
inline void Sold(std::string_view /*source*/, std::string_view /*resource*/, int /*units*/, int /*cents*/,
                 float /*fill*/) {}
inline void Purchased(std::string_view /*kind*/, std::string_view /*item*/, int /*quantity*/, int /*cents*/,
                      uint64_t /*buyer*/) {}
inline void PurchaseDenied(std::string_view /*kind*/, int /*cents*/, uint64_t /*buyer*/) {}
inline void Milestone(std::string_view /*id*/) {}
}
