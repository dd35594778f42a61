/*
 * Proves that whoever names an id holds the private key that goes with it. Make signs a label and
 * the line's digest, and Holds builds the same statement again to check the signature, so both
 * ends need the same digest.
 */
#include "game/services/PlayerProof.h"

DESCRIBE_RECORD(PlayerProof, key, signature)

// The label keeps anything else signed with the same key from being a proof here.
static Bytes Statement(const Digest& line) {
    constexpr std::string_view label = "Eggshift: I play on this line. ";
    Bytes statement(label.begin(), label.end());
    statement.insert(statement.end(), line.begin(), line.end());
    return statement;
}

template <class Value>
static std::optional<Value> Decode(std::string_view text) {
    Value value;
    try {
        Bytes bytes = FromBase64(text);
        // A shorter text would leave part of the value unset, and a longer one would be copied
        // past its end.
        if (bytes.size() != value.size()) return std::nullopt;
        std::ranges::copy(bytes, value.begin());
    } catch (const DataError&) {
        return std::nullopt;
    }
    return value;
}

PlayerProof PlayerProof::Make(const Key256& signingKey, const std::optional<Digest>& line) {
    return {ToBase64(VerifyingKeyOf(signingKey)), line ? ToBase64(Sign(signingKey, Statement(*line))) : ""};
}

bool PlayerProof::Holds(const std::optional<Digest>& line) const {
    auto verifyingKey = ReadKey(key);
    // Without a line, the key only has to be readable, and the signature isn't looked at.
    if (!line) return verifyingKey.has_value();
    auto signedLine = Decode<Signature>(signature);
    return verifyingKey && signedLine && IsSignedBy(*verifyingKey, Statement(*line), *signedLine);
}

std::optional<Key256> PlayerProof::ReadKey(std::string_view text) { return Decode<Key256>(text); }
