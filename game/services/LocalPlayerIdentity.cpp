#include "game/services/LocalPlayerIdentity.h"

#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/data/Format.h"
#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SteamManager.h"

namespace {
constexpr const char *PrefKey = "LocalPlayerId", *SteamKey = "SteamPlayerId";
constexpr uint64_t FallbackFlag = 1ull << 63; // ids that no service gave have it

PeerLocal<uint64_t> s_cached;

uint64_t Stored(const char* key) {
    const std::string* id = Peer::Current().GetPreferences().Find(key);
    return id ? Parse<uint64_t>(*id).value_or(0) : 0;
}
void Store(const char* key, uint64_t id) {
    if (Stored(key) == id) return;
    Preferences& preferences = Peer::Current().GetPreferences();
    preferences.Set(key, std::to_string(id));
    preferences.Flush();
}
}

namespace LocalPlayerIdentity {

uint64_t GetSteamId() {
    const PlayersPlatform* steam = SteamManager::Platform();
    return steam ? steam->User() : 0;
}

uint64_t GetId() {
    uint64_t& id = *s_cached;
    if (id != 0) return id;
    if ((id = GetSteamId()) != 0) {
        Store(SteamKey, id);
        return id;
    }
    if ((id = Stored(PrefKey)) != 0) return id;

    id = GenerateFallbackId();
    Store(PrefKey, id);
    LogInfo("[LocalPlayerIdentity] Steam unavailable, generated id {}", id);
    return id;
}

uint64_t GetOtherId() { return Stored(GetSteamId() != 0 ? PrefKey : SteamKey); }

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
