/*
 * Wraps OpenSSL for hashes, encryption, key exchange, sealed messages, random bytes and
 * signatures. Its objects are held by unique_ptr, so they are freed when something throws. Check
 * turns a failed call into a runtime_error, whereas input that can be wrong, such as a received
 * message or key, leads to DataError, an empty result or false.
 */
#include "engine/data/Crypto.h"

#include <climits>
#include <cstring>
#include <fmt/ranges.h>
#include <memory>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

namespace {

// OpenSSL returns 1 for success, and 0 or a negative number for failure, so a test for zero
// wouldn't be enough.
void Check(int result) {
    if (result != 1) throw std::runtime_error("the cryptography library failed");
}

Bytes Cipher(bool encrypt, const Key256& key, const CipherStart& start, std::span<const uint8_t> bytes) {
    // OpenSSL takes the length as an int. The 32 are the room that is added to the result below.
    if (bytes.size() > INT_MAX - 32) throw DataError("too long for one message");
    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(),
                                                                           EVP_CIPHER_CTX_free);
    Check(EVP_CipherInit_ex(cipher.get(), EVP_aes_256_cbc(), nullptr, key.data(), start.data(), encrypt));
    // Encrypting adds up to a block of 16 bytes, so this is enough in both directions; the end is
    // cut off afterwards.
    Bytes result(bytes.size() + 32);
    int size = 0, rest = 0;
    Check(EVP_CipherUpdate(cipher.get(), result.data(), &size, bytes.data(), int(bytes.size())));
    // When decrypting, an incomplete block or wrong padding only shows at this last step.
    if (EVP_CipherFinal_ex(cipher.get(), result.data() + size, &rest) != 1)
        throw DataError("the padding is wrong");
    // For 1000 bytes to encrypt, the update gives 992 and the final step 16 more.
    result.resize(size_t(size + rest));
    return result;
}
}

Digest Sha256(std::span<const uint8_t> bytes) {
    Digest digest;
    Check(EVP_Digest(bytes.data(), bytes.size(), digest.data(), nullptr, EVP_sha256(), nullptr));
    return digest;
}

Digest HmacSha256(std::span<const uint8_t> key, std::initializer_list<std::span<const uint8_t>> parts) {
    std::unique_ptr<EVP_MAC, decltype(&EVP_MAC_free)> hmac(EVP_MAC_fetch(nullptr, "HMAC", nullptr),
                                                           EVP_MAC_free);
    std::unique_ptr<EVP_MAC_CTX, decltype(&EVP_MAC_CTX_free)> run(EVP_MAC_CTX_new(hmac.get()),
                                                                  EVP_MAC_CTX_free);
    char hash[] = "SHA256";
    // A length of 0 lets OpenSSL measure the text itself. The list has to finish with the end
    // mark.
    OSSL_PARAM parameters[] = {OSSL_PARAM_construct_utf8_string(OSSL_MAC_PARAM_DIGEST, hash, 0),
                               OSSL_PARAM_construct_end()};
    Check(EVP_MAC_init(run.get(), key.data(), key.size(), parameters));
    // The borders between the parts leave no trace: "ab" and "c" give the same digest as "a" and
    // "bc". A caller to whom they matter has to include the lengths.
    for (auto part : parts) Check(EVP_MAC_update(run.get(), part.data(), part.size()));
    Digest digest;
    Check(EVP_MAC_final(run.get(), digest.data(), nullptr, digest.size()));
    return digest;
}

Bytes Encrypt(const Key256& key, const CipherStart& start, std::span<const uint8_t> bytes) {
    return Cipher(true, key, start, bytes);
}

Bytes Decrypt(const Key256& key, const CipherStart& start, std::span<const uint8_t> bytes) {
    return Cipher(false, key, start, bytes);
}

KeyExchange::KeyExchange(const Key256& secretKey)
    : _key(EVP_PKEY_new_raw_private_key(EVP_PKEY_X25519, nullptr, secretKey.data(), secretKey.size()),
           EVP_PKEY_free) {
    // OpenSSL reads the available space from `size` and then writes the length there.
    size_t size = _publicKey.size();
    Check(EVP_PKEY_get_raw_public_key(_key.get(), _publicKey.data(), &size));
}

std::optional<Key256> KeyExchange::SharedSecret(const Key256& othersPublicKey) const {
    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> others(
        EVP_PKEY_new_raw_public_key(EVP_PKEY_X25519, nullptr, othersPublicKey.data(), othersPublicKey.size()),
        EVP_PKEY_free);
    std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> exchange(
        EVP_PKEY_CTX_new(_key.get(), nullptr), EVP_PKEY_CTX_free);
    Check(EVP_PKEY_derive_init(exchange.get()));
    Key256 secret;
    size_t size = secret.size();
    // Some public keys give the same secret whatever the own key is. Deriving fails for them,
    // which is the other side's doing and no failure of the library, so it isn't passed to Check.
    if (EVP_PKEY_derive_set_peer(exchange.get(), others.get()) != 1 ||
        EVP_PKEY_derive(exchange.get(), secret.data(), &size) != 1)
        return std::nullopt;
    return secret;
}

// Cipher and key are set once. Seal and Open pass null for both, which keeps them, and change only
// the start and the direction. As they share this state, two threads must not use one object at
// the same time.
MessageSeal::MessageSeal(const Key256& key) : _cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free) {
    Check(EVP_CipherInit_ex(_cipher.get(), EVP_aes_256_gcm(), nullptr, key.data(), nullptr, true));
}

void MessageSeal::Seal(uint64_t number, std::span<const uint8_t> message, std::span<uint8_t> sealed) {
    if (sealed.size() != message.size() + Size) throw std::logic_error("a sealed message has another size");
    // The 12 bytes are the number, in the byte order of this machine, and four zeros. Both sides
    // have to build them alike.
    uint8_t start[12] = {};
    std::memcpy(start, &number, sizeof number);
    int size = 0;
    Check(EVP_CipherInit_ex(_cipher.get(), nullptr, nullptr, nullptr, start, true));
    Check(EVP_CipherUpdate(_cipher.get(), sealed.data(), &size, message.data(), int(message.size())));
    // GCM has no padding, so this adds no bytes to the message. It completes the seal, which can
    // only be fetched afterwards.
    Check(EVP_CipherFinal_ex(_cipher.get(), sealed.data() + size, &size));
    Check(EVP_CIPHER_CTX_ctrl(_cipher.get(), EVP_CTRL_AEAD_GET_TAG, int(Size), sealed.last(Size).data()));
}

bool MessageSeal::Open(uint64_t number, std::span<const uint8_t> sealed, std::span<uint8_t> message) {
    if (sealed.size() != message.size() + Size) throw std::logic_error("a sealed message has another size");
    uint8_t start[12] = {}, seal[Size];
    std::memcpy(start, &number, sizeof number);
    // The control call wants a pointer to bytes that aren't const, so the seal is copied.
    std::memcpy(seal, sealed.last(Size).data(), Size);
    int size = 0;
    Check(EVP_CipherInit_ex(_cipher.get(), nullptr, nullptr, nullptr, start, false));
    Check(EVP_CIPHER_CTX_ctrl(_cipher.get(), EVP_CTRL_AEAD_SET_TAG, int(Size), seal));
    Check(EVP_CipherUpdate(_cipher.get(), message.data(), &size, sealed.data(), int(message.size())));
    // The seal is compared here, after the message was already written. Until this returns true,
    // nothing in `message` may be used.
    return EVP_CipherFinal_ex(_cipher.get(), message.data() + size, &size) == 1;
}

void FillWithSecretBytes(std::span<uint8_t> bytes) { Check(RAND_bytes(bytes.data(), int(bytes.size()))); }

std::string RandomId() {
    uint8_t bytes[16];
    FillWithSecretBytes(bytes);
    // Two digits for each of the 16 bytes give the 32 that IsRandomId expects; capital letters are
    // refused there.
    return fmt::format("{:02x}", fmt::join(bytes, ""));
}

bool IsRandomId(std::string_view text) {
    return text.size() == 32 && text.find_first_not_of("0123456789abcdef") == std::string_view::npos;
}

// Signatures

namespace {

using PKey = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using DigestRun = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

PKey SigningPKey(const Key256& key) {
    return {EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, key.data(), key.size()), EVP_PKEY_free};
}
}

Key256 VerifyingKeyOf(const Key256& signingKey) {
    Key256 key;
    size_t size = key.size();
    // The temporary key lives until the end of the whole statement, so the pointer is valid during
    // the call.
    Check(EVP_PKEY_get_raw_public_key(SigningPKey(signingKey).get(), key.data(), &size));
    return key;
}

Signature Sign(const Key256& signingKey, std::span<const uint8_t> bytes) {
    PKey key = SigningPKey(signingKey);
    DigestRun run(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // No hash is named because Ed25519 does its own. It also needs all bytes in one call, hence no
    // updates in steps.
    Check(EVP_DigestSignInit(run.get(), nullptr, nullptr, nullptr, key.get()));
    Signature signature;
    size_t size = signature.size();
    Check(EVP_DigestSign(run.get(), signature.data(), &size, bytes.data(), bytes.size()));
    return signature;
}

bool IsSignedBy(const Key256& verifyingKey, std::span<const uint8_t> bytes, const Signature& signature) {
    PKey key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, verifyingKey.data(), verifyingKey.size()),
             EVP_PKEY_free);
    DigestRun run(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // A malformed key or signature counts as not signed instead of throwing. `key` is tested first
    // because it is null if OpenSSL refuses the bytes.
    return key && EVP_DigestVerifyInit(run.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(run.get(), signature.data(), signature.size(), bytes.data(), bytes.size()) == 1;
}
