/*
 * Checks which id a player gets, that two games agree on it, and that damage to the preferences
 * doesn't change it. An identity is kept once it is found, so the tests create new peers wherever
 * the stored values have to be read again.
 */
#include "game/services/LocalPlayerIdentity.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"
#include "engine/services/PlayersPlatform.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/services/SteamManager.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>

TEST_CASE("a player's id is Steam's, or otherwise the one that this machine keeps") {
    struct : PlayersPlatform {
        uint64_t User() const override { return 76561198000000001; }
        std::string UserName() const override { return "Ada"; }
    } steam;
    // The long number is 2^63 + 1, an id with the top bit that marks those without a service. It
    // counts without Steam and gives way to Steam's id with it. "0" and "egg" both count as no id.
    struct {
        const char* stored;
        bool hasSteam;
        uint64_t id; // 0: a new one
    } cases[] = {{"9223372036854775809", false, 9223372036854775809u},
                 {"9223372036854775809", true, 76561198000000001},
                 {"0", false, 0},
                 {"egg", false, 0}};
    for (auto& [stored, hasSteam, id] : cases) {
        Peer peer({});
        Peer::Scope scope(peer);
        peer.GetPreferences().Set("LocalPlayerId", stored);
        if (hasSteam) SteamManager::SetPlatform(&steam);
        uint64_t given = LocalPlayerIdentity::GetId();
        // Matters most for new ids, which are random: a second call mustn't make another.
        CHECK(LocalPlayerIdentity::GetId() == given);
        CHECK(LocalPlayerIdentity::GetName() == (hasSteam ? "Ada" : ""));
        if (id != 0) CHECK(given == id);
        if (id == 0) CHECK(int64_t(given) < 0); // the top bit is set
        // With Steam running, the stored id stays as it was, because Steam's has an entry of its
        // own.
        CHECK(*peer.GetPreferences().Find("LocalPlayerId") == (id != 0 ? stored : std::to_string(given)));
    }
}

TEST_CASE("two games that are first started at the same time have the same player") {
    TemporaryFolder folder("first-start");
    // Both exist before either has an id, so the second has to notice what the first has written
    // since.
    Peer one({.dataFolder = folder.path}), other({.dataFolder = folder.path});
    auto whoIs = [](Peer& peer) {
        Peer::Scope scope(peer);
        return std::pair(LocalPlayerIdentity::GetId(), LocalPlayerIdentity::Prove({}).key);
    };
    CHECK(whoIs(one) == whoIs(other));
}

TEST_CASE("no flipped bit in the preferences changes a player's id, and other lines can be edited by hand" *
          doctest::test_suite("flipped bits")) { // writes many files
    TemporaryFolder folder("identity");
    const std::string path = folder / "preferences.json";
    // Each call reads the files with a new peer, as a new start of the game would.
    auto whoAmI = [&] {
        Peer peer({.dataFolder = folder.path});
        Peer::Scope scope(peer);
        return std::tuple(LocalPlayerIdentity::GetId(), LocalPlayerIdentity::GetOtherId(),
                          LocalPlayerIdentity::Prove({}).key);
    };
    // As older versions left it: without a key, and readable for everybody.
    ReplaceFile(path,
                AsBytes(R"({"LocalPlayerId": "9223372036854775809", "SteamPlayerId": "76561198000000001"})"));
    // This first call also adds the key and the checksums to the old file, which the checks below
    // rely on.
    const auto me = whoAmI();
    CHECK(std::get<0>(me) == 9223372036854775809u);
    CHECK(std::get<1>(me) == 76561198000000001);
    for (const char* end : {"", ".copy"})
        CHECK(std::filesystem::status(path + end).permissions() ==
              (std::filesystem::perms::owner_read | std::filesystem::perms::owner_write));

    LogListener quiet([](LogLevel, std::string_view) {});
    const std::string whole = ReadTextFile(path);
    std::string changed;
    // Goes through each bit of the file: bit 19, for example, is bit 3 of byte 2.
    for (size_t bit = 0; bit < whole.size() * 8; ++bit) {
        std::string damaged = whole;
        damaged[bit / 8] ^= char(1 << bit % 8);
        // The stream is closed at the end of this statement, so the file is complete before it is
        // read.
        std::ofstream(path) << damaged;
        // Collects up to 40 characters around each harmful bit, so that a failure shows all the
        // places at once. For byte 30 the excerpt begins at byte 10.
        if (whoAmI() != me) changed += damaged.substr(bit / 8 < 20 ? 0 : bit / 8 - 20, 40) + "\n";
    }
    CHECK(changed == "");

    // Somebody puts back the file of an older version.
    std::ofstream(path) << R"({"LocalPlayerId": "9223372036854775809"})";
    // That file has neither the key nor Steam's id, and both still have to come back.
    CHECK(whoAmI() == me);

    std::string written = whole;
    // Position 1 is just behind the opening brace.
    written.insert(1, R"("ConsolePassword": "egg", )");
    std::ofstream(path) << written;
    CHECK(whoAmI() == me);
    CHECK(*Preferences(path).Find("ConsolePassword") == "egg");
}
