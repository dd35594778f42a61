// The seed of the present world, and from it one seed for each purpose: all peers lay out the same world
// without sending the layout. Worlds saved before there were seeds are legacy worlds and keep the layout of
// their scene.
#pragma once

#include <cstdint>
#include <string_view>

namespace WorldSeed {
bool IsKnown();
int32_t Value();
bool IsLegacy();

void Set(int32_t value, bool legacy);
void Clear();
int32_t Roll(); // a fresh one

uint32_t Derive(std::string_view purpose); // such as "egg.deposits"

float VeinShift();
float Vein(float authoredVeinSeed);
int32_t EggDepositSeed(int32_t authored);
}
