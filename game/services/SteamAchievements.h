// What this machine's player has achieved and counted. The players' platform keeps it, and the server says what to add.
// Anything it says too early waits until the platform has reported the present values.
#pragma once

#include "engine/objects/Event.h"

#include <string>

namespace SteamAchievements {

void RequestStats(); // once is enough; after a failure, call it again
bool StatsReady();
Event<>& StatsLoaded(); // including everything that had waited

// Each stat is an integer or a float; false if the platform has none with that name and type.
bool TryGetStat(const std::string& stat, int32_t& value);
bool TryGetStat(const std::string& stat, float& value);

void Unlock(const std::string& id);
// `batched` is for things that are counted all the time: they are stored together, twice a minute.
void AddStat(const std::string& stat, int32_t amount, bool batched);
void AddFloatStat(const std::string& stat, float amount);
void SetStatBits(const std::string& maskStat, const std::string& countStat, int32_t bits);

void StoreIfDue();
void StoreNow();

// While set, nothing counts, because a simulated crew is playing.
bool& HarnessSuppressed();
}
