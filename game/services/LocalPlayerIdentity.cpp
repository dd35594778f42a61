/*
 * Settles which id and signing key the player on this machine has. Own does so when either is
 * first needed, writes both to the preferences and keeps them in s_own, so later calls return the
 * same pair even if Steam comes or goes. Steam's id is preferred, then the stored one, then a new
 * random one.
 */
#include "game/services/LocalPlayerIdentity.h"

#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/data/Format.h"
#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SteamManager.h"

#include <cstring>

namespace {
constexpr const char *PrefKey = "LocalPlayerId", *SteamKey = "SteamPlayerId", *SigningKey = "LocalPlayerKey";
constexpr uint64_t FallbackFlag = 1ull << 63; // set in ids that no service issued

struct Identity {
    uint64_t id = 0;
    Key256 signingKey{};
};
PeerLocal<Identity> s_own;

uint64_t Stored(const char* key) {
    const std::string* id = Peer::Current().GetPreferences().Find(key);
    // A missing entry, text that isn't a number and "0" all give 0, which means no id.
    return id ? Parse<uint64_t>(*id).value_or(0) : 0;
}

// Two games that a player starts at once have to find the same id and key.
const Identity& Own() {
    Identity& own = *s_own;
    if (own.id != 0) return own;
    Preferences& preferences = Peer::Current().GetPreferences();
    const uint64_t steamId = LocalPlayerIdentity::GetSteamId(); // may have to start Steam first
    // Looking up and writing belong in one update. Otherwise another game could store a different
    // id or key in between.
    preferences.Update([&] {
        own.id = steamId != 0 ? steamId : Stored(PrefKey);
        if (own.id == 0) {
            own.id = LocalPlayerIdentity::GenerateFallbackId();
            LogInfo("[LocalPlayerIdentity] Steam unavailable, generated id {}", own.id);
        }

        const std::string* key = preferences.Find(SigningKey);
        // ReadKey only checks the Base64 and the length, so it serves for the private key too.
        if (auto known = PlayerProof::ReadKey(key ? *key : ""))
            own.signingKey = *known;
        else
            FillWithSecretBytes(own.signingKey);

        // Older versions stored bare ids, without a key or checksums.
        preferences.SetGuarded(steamId != 0 ? SteamKey : PrefKey, std::to_string(own.id));
        preferences.SetGuarded(SigningKey, ToBase64(own.signingKey));
        // The id that isn't in use now is written again as well, so that it is guarded like the
        // first.
        if (uint64_t other = LocalPlayerIdentity::GetOtherId())
            preferences.SetGuarded(steamId != 0 ? PrefKey : SteamKey, std::to_string(other));
    });
    return own;
}
}

namespace LocalPlayerIdentity {

uint64_t GetSteamId() {
    const PlayersPlatform* steam = SteamManager::Platform();
    return steam ? steam->User() : 0;
}

uint64_t GetId() { return Own().id; }

PlayerProof Prove(const std::optional<Digest>& line) { return PlayerProof::Make(Own().signingKey, line); }

uint64_t GetOtherId() { return Stored(GetSteamId() != 0 ? PrefKey : SteamKey); }

std::string GetName() {
    const PlayersPlatform* steam = SteamManager::Platform();
    return steam ? steam->UserName() : "";
}

uint64_t GenerateFallbackId() {
    uint64_t id;
    FillWithSecretBytes({reinterpret_cast<uint8_t*>(&id), sizeof id});
    // The flag also keeps a random id from being 0.
    return id | FallbackFlag;
}

uint64_t FallbackIdOf(std::string_view key) {
    uint64_t id;
    // Takes the first 8 of the hash's 32 bytes, so the same key leads to the same id each time.
    std::memcpy(&id, Sha256(AsBytes(key)).data(), sizeof id);
    return id | FallbackFlag;
}
}
