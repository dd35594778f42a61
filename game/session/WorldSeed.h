// The current world's seed, and from it one seed for each purpose: all peers lay out the same world without sending the
// layout. Worlds saved before there were seeds are legacy worlds and keep their scene's layout.
#pragma once

#include <cstdint>
#include <string_view>

namespace WorldSeed {
bool IsKnown();
int32_t Value();
bool IsLegacy();

void Set(int32_t value, bool legacy);
void Clear();
int32_t Roll(); // a new one

uint32_t Derive(std::string_view purpose); // such as "egg.deposits"

float VeinShift();
float Vein(float authoredVeinSeed);
int32_t EggDepositSeed(int32_t authored);
}
