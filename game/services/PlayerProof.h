// Ids are no secret, everybody in a session hears them. Whoever has one also has a key, and proves it to the host.
#pragma once

#include "engine/data/Crypto.h"
#include "engine/data/Type.h"

struct PlayerProof {
    std::string key;       // the half that others may know, in Base64
    std::string signature; // of the line's name

    // For this line alone. One without a name is that of a platform, which vouches for who is there.
    static PlayerProof Make(const Key256& signingKey, const std::optional<Digest>& line);
    bool Holds(const std::optional<Digest>& line) const;

    static std::optional<Key256> ReadKey(std::string_view text);
    RECORD(PlayerProof);
};
