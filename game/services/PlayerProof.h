// Ids aren't secret, because everybody in a session is told them. Whoever has one also has a key, and proves it to the
// host.
#pragma once

#include "engine/data/Crypto.h"
#include "engine/data/Type.h"

struct PlayerProof {
    std::string key;       // the public half, in Base64
    std::string signature; // of the line's name

    // Valid for this line only. A line without a name is a platform's, which vouches for its users itself.
    static PlayerProof Make(const Key256& signingKey, const std::optional<Digest>& line);
    bool Holds(const std::optional<Digest>& line) const;

    static std::optional<Key256> ReadKey(std::string_view text);
    RECORD(PlayerProof);
};
