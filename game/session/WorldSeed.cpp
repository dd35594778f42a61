#include "game/session/WorldSeed.h"

#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/math/Random.h"
#include "engine/objects/Peer.h"

namespace {
struct Seed {
    bool known = false, legacy = false;
    int32_t value = 0;
};
PeerLocal<Seed> s_seed;
}

namespace WorldSeed {

bool IsKnown() { return s_seed->known; }
int32_t Value() { return s_seed->value; }
bool IsLegacy() { return s_seed->legacy; }

void Set(int32_t value, bool legacy) {
    *s_seed = {true, legacy, value};
    if (legacy)
        LogInfo("[WorldSeed] legacy save, authored layout (seed {})", value);
    else
        LogInfo("[WorldSeed] seed {}", value);
}

void Clear() { *s_seed = {}; }

// The system seeds the peer's random source in the real program, and the test does in a test.
int32_t Roll() { return int32_t(Dice().Bits()); }

uint32_t Derive(std::string_view purpose) { return MixBits(Fnv1a32(ToUtf16(purpose)) ^ uint32_t(Value())); }

float VeinShift() { return IsLegacy() ? 0 : float(Derive("egg.veins") & 0xFFFF) / 1024; }

float Vein(float authoredVeinSeed) { return authoredVeinSeed + VeinShift(); }

int32_t EggDepositSeed(int32_t authored) { return IsLegacy() ? authored : int32_t(Derive("egg.deposits")); }
}
