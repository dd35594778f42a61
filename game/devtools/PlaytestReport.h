// The report that a session writes about itself. At present it writes nothing, and keeps only its record in the
// world's save.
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

void BeginHost(bool newGame);
void BeginClient();
void ConnectFailed();
void End(std::string_view reason);
bool IsHost(); // a report runs, and this peer is the server

// For saves. A world without a record gets a new one.
std::optional<PlaytestSaveData> ServerCollectSaveData();
void ServerLoadSaveData(const std::optional<PlaytestSaveData>& data);

// What happens in the game, told by those who do it; on any peer, at any time. Only finished steps leave a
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
inline void Achievement(std::string_view /*id*/) {}
}
