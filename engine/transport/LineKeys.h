// What the two ends of a connection know after its handshake, and nobody else does.
#pragma once

#include "engine/data/Crypto.h"

struct LineKeys {
    Key256 toServer, toClient; // each direction has its own seal
    Digest name;               // see Transport::ClientLine
    uint64_t proof;            // with which the server shows that it has the same keys

    // Made from this end's key pair and both ends' public keys, one of which is its own. Empty if the other
    // one isn't sound.
    static std::optional<LineKeys> Agree(const KeyExchange& own, const Key256& client, const Key256& server);
};

// With which a client that has moved answers the cookie at its new address: it is still on this line.
uint64_t ProofOfLine(const Digest& name, uint64_t cookie);
