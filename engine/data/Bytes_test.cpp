/*
 * Checks Base64, Deflate and the cryptography in three ways: against fixed results, by converting
 * there and back, and with wrong or damaged input, which has to be refused. Hex makes digests and
 * sealed bytes comparable with the expected texts.
 */
#include "engine/data/Bytes.h"

#include "engine/data/Crypto.h"
#include "engine/data/Deflate.h"
#include "engine/testing/Damage.h"

#include <doctest/doctest.h>
#include <fmt/format.h>

namespace {

std::string Hex(std::span<const uint8_t> bytes) {
    std::string text;
    for (uint8_t byte : bytes) text += fmt::format("{:02x}", byte);
    return text;
}
}

// The cases cover two, one and no padding characters. The last one consists of the values 62, 63,
// 63 and 62, the end of the alphabet.
TEST_CASE("Base64 is padded, and nothing else is accepted") {
    struct {
        const char *bytes, *text;
    } cases[] = {{"", ""},        {"f", "Zg=="},        {"fo", "Zm8="},
                 {"foo", "Zm9v"}, {"foob", "Zm9vYg=="}, {"\xFB\xFF\xFE", "+//+"}};
    for (auto [bytes, text] : cases) {
        CHECK(ToBase64(AsBytes(bytes)) == text);
        CHECK(AsText(FromBase64(text)) == bytes);
    }
    // Wrong lengths, too much padding, a line break, padding in the middle, a character from the
    // alphabet for URLs, and a space.
    for (const char* text : {"Zg=", "Zg", "====", "Z===", "Zm9v\n", "Zg==Zg==", "Zm-v", " Zm9"}) {
        CAPTURE(text);
        CHECK_THROWS_AS(FromBase64(text), DataError);
    }
}

TEST_CASE("Deflate streams come back whole, report their length, and never fill the memory") {
    Bytes bytes(200000);
    // Runs of 100 equal bytes compress well, and the values start again at 0 after 25,600 bytes.
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = uint8_t(i / 100);
    Bytes packed = Deflate(bytes), copy(bytes.size());
    CHECK(packed.size() < bytes.size() / 4);
    CHECK(Inflate(packed, copy) == bytes.size());
    CHECK(copy == bytes);

    Bytes joined;
    // Makes six parts of 30,000 bytes and one of 20,000, which must read as a single stream when
    // they are joined.
    for (size_t first = 0; first < bytes.size(); first += 30000) {
        Bytes part = DeflatePart(bytes, first, std::min<size_t>(30000, bytes.size() - first));
        joined.insert(joined.end(), part.begin(), part.end());
    }
    // Without this, the result of the first Inflate would still be there and the comparison would
    // prove nothing.
    std::fill(copy.begin(), copy.end(), uint8_t(0));
    CHECK(Inflate(joined, copy) == bytes.size());
    CHECK(copy == bytes);

    // Inflate returns the length of the whole content, 200,000, whether the space is too small or
    // too large for it.
    Bytes small(10), large(300000);
    CHECK(Inflate(packed, small) == bytes.size());
    CHECK(Inflate(packed, large) == bytes.size());
    CHECK(Inflate(Deflate({}), small) == 0);

    CHECK_THROWS_AS(Inflate(std::span(packed).first(packed.size() / 2), copy), DataError);
    CHECK_THROWS_AS(Inflate(AsBytes("this is no stream"), copy), DataError);
    CHECK_THROWS_AS(Inflate({}, copy), DataError);
    Damage damage;
    // Inflate may return or throw DataError here. Anything else that is thrown leaves the loop and
    // fails the test.
    for (int i = 0; i < 2000; ++i) {
        try {
            Inflate(damage.Copy(packed), small);
        } catch (const DataError&) {
        }
    }
    // The content is 100 MiB, so a result below 70 MiB shows that Inflate stops before the end
    // when the space is tiny.
    Bytes bomb = Deflate(Bytes(100 << 20));
    CHECK(Inflate(bomb, small) < 70 << 20);
}

TEST_CASE("hashes and encryption match the published ones") {
    CHECK(Hex(Sha256(AsBytes("abc"))) == "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    // The message comes in two parts, but the result is that of the joined text.
    CHECK(Hex(HmacSha256(AsBytes("Jefe"), {AsBytes("what do ya want "), AsBytes("for nothing?")})) ==
          "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");

    Key256 key;
    CipherStart start;
    for (size_t i = 0; i < key.size(); ++i) key[i] = uint8_t(i);
    for (size_t i = 0; i < start.size(); ++i) start[i] = uint8_t(i);
    for (size_t size : {0, 15, 16, 1000}) {
        Bytes bytes(size, 7), sealed = Encrypt(key, start, bytes);
        // Padding adds 1 to 16 bytes, so that full blocks grow too: 0 and 15 become 16, 16 becomes
        // 32, and 1000 becomes 1008.
        CHECK(sealed.size() == size / 16 * 16 + 16);
        CHECK(Decrypt(key, start, sealed) == bytes);
        // One byte less is no whole number of blocks, which decrypting has to notice.
        sealed.pop_back();
        CHECK_THROWS_AS(Decrypt(key, start, sealed), DataError);
    }
    CHECK(Hex(Encrypt(key, start, AsBytes("an egg"))) == "eca2f76ba45dc2ba1814dacd9515b4fe");
    CHECK_THROWS_AS(Decrypt(key, start, {}), DataError);

    Key256 other{};
    FillWithSecretBytes(other);
    FillWithSecretBytes(key);
    CHECK(other != key);
}

TEST_CASE("exchanging public keys gives a shared secret, and what it seals can't be altered") {
    Key256 a, b;
    for (size_t i = 0; i < a.size(); ++i) a[i] = uint8_t(i), b[i] = uint8_t(i + 32);
    KeyExchange one(a), other(b);
    CHECK(Hex(one.PublicKey()) == "8f40c5adb68f25624ae5b214ea767a6ec94d829d3d7b5e1ad1ba6f3e2138285f");
    CHECK(one.SharedSecret(other.PublicKey()) == other.SharedSecret(one.PublicKey()));
    CHECK(one.SharedSecret(other.PublicKey()) != one.SharedSecret(one.PublicKey()));
    CHECK(!one.SharedSecret({})); // everybody knows the result for this one

    MessageSeal seal({});
    Bytes sealed(16 + MessageSeal::Size), opened(16);
    seal.Seal(0, opened, sealed);
    CHECK(Hex(sealed) == "cea7403d4d606b6e074ec5d3baf39d18d0d1c8a799996bf0265b98b5d48ab919");
    CHECK(seal.Open(0, sealed, opened));
    CHECK(opened == Bytes(16));
    // The number and the key are both part of the seal: with either of them changed, the same
    // bytes don't open.
    CHECK(!seal.Open(1, sealed, opened));
    CHECK(!MessageSeal({1}).Open(0, sealed, opened));
    // Flips one bit in each byte, those of the seal included, and flips it back, so that just one
    // byte is wrong at a time.
    for (uint8_t& byte : sealed) {
        byte ^= 4;
        CHECK(!seal.Open(0, sealed, opened));
        byte ^= 4;
    }
}
