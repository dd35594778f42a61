// Encryption, hashes and secret random numbers. Any thread may use these.
#pragma once

#include "engine/data/Bytes.h"

#include <array>
#include <initializer_list>

using Digest = std::array<uint8_t, 32>;
using Key256 = std::array<uint8_t, 32>;
using CipherStart = std::array<uint8_t, 16>; // new random bytes for each message

Digest Sha256(std::span<const uint8_t> bytes);
Digest HmacSha256(std::span<const uint8_t> key, std::initializer_list<std::span<const uint8_t>> parts);

// AES-256-CBC with PKCS #7 padding. Decrypting throws DataError when the bytes cannot come from encrypting;
// that alone does not prove that they are unchanged.
Bytes Encrypt(const Key256& key, const CipherStart& start, std::span<const uint8_t> bytes);
Bytes Decrypt(const Key256& key, const CipherStart& start, std::span<const uint8_t> bytes);

void FillWithSecretBytes(std::span<uint8_t> bytes); // that nobody can guess

// 32 lower-case hexadecimal digits that no other such id will ever have.
std::string RandomId();
bool IsRandomId(std::string_view text); // it looks like one, and so is fit for the name of a file

// Ed25519: who has the signing key, 32 random bytes, proves it to all who know the other half.
using Signature = std::array<uint8_t, 64>;
Key256 VerifyingKeyOf(const Key256& signingKey);
Signature Sign(const Key256& signingKey, std::span<const uint8_t> bytes);
bool IsSignedBy(const Key256& verifyingKey, std::span<const uint8_t> bytes, const Signature& signature);
