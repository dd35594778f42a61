// Encryption, hashes and secret random numbers. Can be used on any thread.
#pragma once

#include "engine/data/Bytes.h"

#include <array>
#include <initializer_list>
#include <memory>
#include <optional>

struct evp_cipher_ctx_st; // the library's own
struct evp_pkey_st;

using Digest = std::array<uint8_t, 32>;
using Key256 = std::array<uint8_t, 32>;
using CipherStart = std::array<uint8_t, 16>; // new random bytes for each message

Digest Sha256(std::span<const uint8_t> bytes);
Digest HmacSha256(std::span<const uint8_t> key, std::initializer_list<std::span<const uint8_t>> parts);

// AES-256-CBC with PKCS #7 padding. Decrypting throws DataError if the bytes can't come from encrypting; but
// no error doesn't prove that they are unchanged.
Bytes Encrypt(const Key256& key, const CipherStart& start, std::span<const uint8_t> bytes);
Bytes Decrypt(const Key256& key, const CipherStart& start, std::span<const uint8_t> bytes);

// One side of a key exchange (X25519): two sides that know each other's public keys share a secret that
// nobody else can find out.
class KeyExchange {
public:
    explicit KeyExchange(const Key256& secretKey); // any secret bytes

    const Key256& PublicKey() const { return _publicKey; }
    // Empty for a key with which everybody would know the secret.
    std::optional<Key256> SharedSecret(const Key256& othersPublicKey) const;

private:
    std::unique_ptr<evp_pkey_st, void (*)(evp_pkey_st*)> _key;
    Key256 _publicKey;
};

// Seals many short messages with one key (AES-256-GCM): without it, nobody can read or alter them.
class MessageSeal {
public:
    static constexpr size_t Size = 16; // by which a message grows

    explicit MessageSeal(const Key256& key);

    // Never use a number twice with the same key: that would give away both messages. Messages can be sealed
    // and opened in place.
    void Seal(uint64_t number, std::span<const uint8_t> message, std::span<uint8_t> sealed);
    // False, with garbage in `message`, if this isn't what was sealed with that number.
    bool Open(uint64_t number, std::span<const uint8_t> sealed, std::span<uint8_t> message);

private:
    std::unique_ptr<evp_cipher_ctx_st, void (*)(evp_cipher_ctx_st*)> _cipher;
};

void FillWithSecretBytes(std::span<uint8_t> bytes); // they can't be guessed

// 32 lower-case hexadecimal digits that no other such id will ever have.
std::string RandomId();
bool IsRandomId(std::string_view text); // it looks like one, so it is safe as a file name

// Ed25519: whoever has the signing key, 32 random bytes, can prove it to everyone who knows the other half.
using Signature = std::array<uint8_t, 64>;
Key256 VerifyingKeyOf(const Key256& signingKey);
Signature Sign(const Key256& signingKey, std::span<const uint8_t> bytes);
bool IsSignedBy(const Key256& verifyingKey, std::span<const uint8_t> bytes, const Signature& signature);
