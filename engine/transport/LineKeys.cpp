#include "engine/transport/LineKeys.h"

#include "engine/transport/Datagram.h"
#include "engine/transport/KeyedHash.h"

#include <algorithm>
#include <cstring>

std::optional<LineKeys> LineKeys::Agree(const KeyExchange& own, const Key256& client, const Key256& server) {
    auto secret = own.SharedSecret(own.PublicKey() == client ? server : client);
    if (!secret) return std::nullopt;
    // HKDF. It includes both public keys, so that somebody between the two ends, with a line to each, can't
    // give these lines the same name.
    std::array<uint8_t, 64> both;
    std::ranges::copy(server, std::ranges::copy(client, both.begin()).out);
    Digest root = HmacSha256(both, {*secret});
    auto derive = [&](std::string_view purpose) {
        constexpr uint8_t First[] = {1};
        return HmacSha256(root, {AsBytes(purpose), First});
    };
    LineKeys keys{derive("to the server"), derive("to the client"), derive("the line's name"), 0};
    std::memcpy(&keys.proof, derive("the server's proof").data(), sizeof keys.proof);
    return keys;
}

uint64_t ProofOfLine(const Digest& name, uint64_t cookie) {
    HashKey key;
    std::memcpy(&key, name.data(), sizeof key);
    DatagramWriter text;
    text.Put(cookie);
    return KeyedHash(key, text.Written());
}
