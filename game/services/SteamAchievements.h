// What this machine's player has achieved and counted. The players' platform keeps it; the server says what is to
// be added, and what it says too early waits until the platform has told what was there.
#pragma once

#include "engine/objects/Event.h"

#include <string>

namespace SteamAchievements {

void RequestStats(); // once is enough; after a failure it asks again
bool StatsReady();
Event<>& StatsLoaded(); // with all that had waited

// Each number is whole or a float; false when the platform has none of that name and kind.
bool TryGetStat(const std::string& stat, int32_t& value);
bool TryGetStat(const std::string& stat, float& value);

void Unlock(const std::string& id);
// What is counted all the time is stored with the next `batched` ones, twice a minute.
void AddStat(const std::string& stat, int32_t amount, bool batched);
void AddFloatStat(const std::string& stat, float amount);
void SetStatBits(const std::string& maskStat, const std::string& countStat, int32_t bits);

void StoreIfDue();
void StoreNow();

// While set, nothing counts: a simulated crew plays.
bool& HarnessSuppressed();
}
