// What the two ends of a connection know after its handshake, and nobody else.
#pragma once

#include "engine/data/Crypto.h"

struct LineKeys {
    Key256 toServer, toClient; // each direction is sealed with its own
    Digest name;               // see Transport::ClientLine
    uint64_t proof;            // by which the server shows that it has the same keys

    // From the own key and the public ones of both ends, of which one is the own. None if the other one isn't sound.
    static std::optional<LineKeys> Agree(const KeyExchange& own, const Key256& client, const Key256& server);
};
