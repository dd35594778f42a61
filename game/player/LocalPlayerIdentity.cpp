#include "game/player/LocalPlayerIdentity.h"

#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/data/Format.h"
#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SteamManager.h"

namespace {
constexpr const char* PrefKey = "LocalPlayerId";
constexpr uint64_t FallbackFlag = 1ull << 63; // ids that no service gave have it

PeerLocal<uint64_t> s_cached;
}

namespace LocalPlayerIdentity {

uint64_t GetId() {
    uint64_t& id = *s_cached;
    if (id != 0) return id;
    if (const PlayersPlatform* steam = SteamManager::Platform()) id = steam->User();
    if (id != 0) return id;

    Preferences& preferences = Peer::Current().GetPreferences();
    if (const std::string* stored = preferences.Find(PrefKey)) id = Parse<uint64_t>(*stored).value_or(0);
    if (id != 0) return id;

    id = GenerateFallbackId();
    preferences.Set(PrefKey, std::to_string(id));
    preferences.Flush();
    LogInfo("[LocalPlayerIdentity] Steam unavailable, generated id {}", id);
    return id;
}

std::string GetName() {
    const PlayersPlatform* steam = SteamManager::Platform();
    return steam ? steam->UserName() : "";
}

uint64_t GenerateFallbackId() {
    uint64_t id;
    FillWithSecretBytes({reinterpret_cast<uint8_t*>(&id), sizeof id});
    return id | FallbackFlag;
}
}
