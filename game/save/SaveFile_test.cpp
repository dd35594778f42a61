#include "game/save/SaveFile.h"

#include "engine/data/Files.h"
#include "engine/objects/Peer.h"
#include "engine/testing/TemporaryFolder.h"

#include <doctest/doctest.h>

TEST_CASE("anybody can read a sealed file, see who wrote it, and find out what is wrong with it") {
    TemporaryFolder folder;
    Peer peer{{}};
    Peer::Scope scope(peer);
    SaveFile file = SaveFile::Current();
    std::string path = folder.path + "/world.json", json = "{\"dayNumber\":3,\"text\":\"Küken\"}";

    file.Write(path, "{}", 7);
    file.Write(path, json, 7);
    Bytes whole = ReadFile(path);
    CHECK(file.Read(path, 7).json == json);
    CHECK(file.Read(path, 7).sealedToHost);
    CHECK(file.Read(path, 8).json == json);
    CHECK(!file.Read(path, 8).sealedToHost);
    CHECK(!FileExists(path + ".tmp"));

    auto tag = whole, cut = whole, shorter = whole;
    tag.back() ^= 1;
    cut.resize(67);
    shorter.resize(whole.size() - 5);
    struct {
        Bytes bytes;
        const char* error;
    } cases[] = {{tag, ""},
                 {cut, "the file is truncated"},
                 {shorter, "the file is damaged or has been edited"},
                 {{}, "not a save file"},
                 {{' ', ' '}, "not a save file"},
                 {{0xEF, 0xBB, 0xBF, '\n', '{', '}'}, "unencrypted save from an older version"}};
    for (auto& c : cases) {
        WriteFile(path, c.bytes);
        SaveFile::ReadResult result = file.Read(path, 7);
        CHECK(result.error == c.error);
        CHECK(result.ok == !*c.error);
        CHECK(!result.sealedToHost);
    }
    CHECK(SaveFile::IsLegacyPlainJson(path));
    for (size_t bit = 0; bit < 128; ++bit) { // of the initialization vector
        Bytes damaged = whole;
        damaged[4 + bit / 8] ^= uint8_t(1 << bit % 8);
        WriteFile(path, damaged);
        CHECK(file.Read(path, 7).json == json);
    }
    DeleteFile(path);
    CHECK(file.Read(path, 7).error.starts_with("couldn't read the file ("));
}
