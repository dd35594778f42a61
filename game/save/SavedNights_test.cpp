// What happens to a world if some of its files, or a part of one, can't be read.
#include "game/save/testing/KeptWorld.h"

#include "engine/data/Files.h"
#include "engine/data/Json.h"
#include "engine/data/Preferences.h"
#include "game/economy/FinanceManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/testing/Told.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/save/UnsavedDay.h"
#include "game/services/LocalPlayerIdentity.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tunnel/TunnelTerrain.h"

#include <doctest/doctest.h>

namespace {
bool IsToldSoon(PlayerCrew& crew, const std::string& tip, size_t member = 0) {
    for (int second = 0; second < 60 && !IsTold(crew[member], tip); ++second) crew.Run(1); // after other tips
    return IsTold(crew[member], tip);
}

size_t FilesNamed(const KeptFiles& files, const std::string& part) {
    size_t count = 0;
    for (auto& file : std::filesystem::directory_iterator(files.folder.path))
        count += file.path().filename().string().find(part) != std::string::npos;
    return count;
}

// What is on the disk if the power fails now. The game may be writing: a file that is being replaced is missing for a
// moment.
void CutPower(const KeptFiles& files, const TemporaryFolder& copy) {
    using enum std::filesystem::copy_options;
    std::error_code isWriting;
    for (int tries = 0; tries == 0 || (isWriting && tries < 100); ++tries)
        std::filesystem::copy(files.folder.path, copy.path, recursive | overwrite_existing, isWriting);
    REQUIRE_FALSE(isWriting);
}
}

TEST_CASE("one damaged byte costs one night") {
    KeptFiles files;
    int seed = 0;
    auto beginShift = [](PlayerCrew& crew) { // the first day's shift is saved too
        crew.AwaitWorlds();
        CHECK(!crew.Host().Do([] { return SaveManager::Instance()->HasBaseline(); }));
        crew.Host().BeginShift();
        crew.RunUntil([&] { return !crew.Host().Do([] { return SaveManager::Instance()->IsSaving(); }); },
                      30);
        CHECK(crew.Host().Do([] { return SaveManager::Instance()->HasBaseline(); }));
    };
    {
        PlayerCrew crew(1);
        beginShift(crew);
        seed = crew.Host().Do(&WorldSeed::Value);
        for (int night = 0; night < 3; ++night) REQUIRE(Save(crew));
    }
    struct Case {
        const char *damaged, *tip;
        int day;
        size_t copies; // including those from earlier cases
    };
    for (const Case& c : {Case{"world_slot0.json", "Tip_SaveNightLost", 2, 1},
                          {"world_slot0_before.json", "Tip_SaveLost", 0, 3},
                          {"world_slot0_baseline.json", "Tip_SaveLost", 0, 6}}) {
        CAPTURE(c.damaged);
        Bytes file = ReadFile(files.folder / c.damaged);
        file[file.size() / 2] ^= 1;
        ReplaceFile(files.folder / c.damaged, file);

        PlayerCrew crew(1);
        crew.AwaitWorlds();
        CHECK(crew.Host().Do([] { return SaveManager::Instance()->CurrentDay(); }) == c.day);
        bool isAnew = c.copies == 6;
        CHECK((isAnew || crew.Host().Do(&WorldSeed::Value) == seed));
        CHECK(!crew.Host().Do(&WorldSeed::IsLegacy));
        CHECK(crew.Host().Do([] { return SaveSlots::ReadMeta(0); })->day == c.day + 1);
        CHECK(FilesNamed(files, ".damaged-") == c.copies);
        CHECK(IsToldSoon(crew, c.tip));
    }

    // The following nights are saved as usual, and damaged files never replace good ones.
    PlayerCrew crew(1);
    beginShift(crew);
    REQUIRE(Save(crew));
    Bytes first = ReadFile(files.folder / "world_slot0.json");
    CHECK(ReadFile(files.folder / "world_slot0_before.json") != first);
    REQUIRE(Save(crew));
    CHECK(ReadFile(files.folder / "world_slot0_before.json") == first);

    // After returning to its first day, the slot still belongs to this program.
    crew.Host().Do([] { SaveManager::Instance()->ResetCheckpointToBaseline(); });
    CHECK(!FileExists(files.folder / "world_slot0_before.json"));
    REQUIRE(Save(crew));
    CHECK(FilesNamed(files, ".other-") == 0);

    crew.Host().Do([] { SaveSlots::Current().DeleteSlot(0); });
    CHECK(FilesNamed(files, "world_slot0") == 0);
}

TEST_CASE("after a power cut everyone is told why the same day begins again") {
    KeptFiles files;
    TemporaryFolder cut{"power-cut"}, late{"late-power-cut"}, full{"power-cut-with-full-disk"};
    {
        PlayerCrew crew(1);
        crew.AwaitWorlds();
        REQUIRE(Save(crew));
        crew.Host().BeginShift();
        CutPower(files, cut);

        // Another one, just after the night was saved
        REQUIRE(Save(crew));
        CutPower(files, late);
        ReplaceFile(late / "preferences.json", ReadFile(cut / "preferences.json"));

        // And one on the day after a night that couldn't be saved
        WriteFile(files.folder / "world_slot0.json.tmp/in-the-way", {});
        REQUIRE_FALSE(Save(crew));
        crew.Host().Do(&UnsavedDay::ServerBegin);
        CutPower(files, full);
    }
    Preferences afterLeaving(files.folder / "preferences.json"), afterCut(cut / "preferences.json");
    CHECK(!afterLeaving.Find("UnsavedDaySlot0"));
    CHECK(afterCut.Find("UnsavedDaySlot0"));

    CrewMember::hostFolder = late.path;
    {
        PlayerCrew crew(1);
        crew.AwaitWorlds();
        CHECK_FALSE(IsToldSoon(crew, "Tip_DayLost"));
    }
    CrewMember::hostFolder = full.path;
    {
        PlayerCrew crew(1);
        crew.AwaitWorlds();
        CHECK(IsToldSoon(crew, "Tip_DayLost"));
    }
    CrewMember::hostFolder = cut.path;
    PlayerCrew crew(1);
    crew.AwaitWorlds();
    CHECK(IsToldSoon(crew, "Tip_DayLost"));
    crew.Join();
    CHECK(IsToldSoon(crew, "Tip_DayLost", 1));
    crew.RunUntil([&] { return !IsTold(crew[1], "Tip_DayLost"); }, 30);
    crew[1].Do([] { MyNetworkManager::Instance()->StopClient(); });
    crew.Run(5);
    crew[1].Do([&] { MyNetworkManager::Instance()->Join(crew.Host().transport.Host()); });
    CHECK_FALSE(IsToldSoon(crew, "Tip_DayLost", 1)); // they know
}

TEST_CASE("a world whose dug flesh or tunnels don't fit is set aside, and the host is told") {
    KeptFiles files;
    std::string good;
    {
        SessionCrew crew(1);
        crew.AwaitWorlds();
        crew.Host().Do([] {
            auto& flesh = *GameObject::Find<EggTerrainSync>();
            flesh.ServerCarve({CarvePrimitive::Sphere({0, 0, 3.5f}, 1.2f)}, 1);
            TunnelTerrain::Instance()->RequestDig({-25, 1.5f, 12}, 1, 0.6f, {1, 0, 0}, {});
        });
        REQUIRE(Save(crew));
        good = ReadWorld(crew.Host());
    }
    size_t copies = 0;
    for (auto [what, with] : {std::pair(R"("formatVersion":1)", R"("formatVersion":2)"),
                              {R"("pointsPerChunk":12)", R"("pointsPerChunk":10)"},
                              {R"("deltas":")", R"("deltas":"AAAA)"},
                              {R"("density":")", R"("density":"AAAA)"}}) {
        CAPTURE(with);
        std::string world = good;
        size_t at = world.find(what);
        REQUIRE(at != world.npos);
        world.replace(at, std::strlen(what), with);
        {
            Peer writer{{}};
            Peer::Scope scope(writer);
            SaveFile::Current().Write(files.folder / "world_slot0.json", world, 0);
        }

        PlayerCrew crew(1);
        crew.AwaitWorlds();
        CHECK(FilesNamed(files, ".damaged-") == ++copies);
        CHECK(IsToldSoon(crew, "Tip_SaveDamaged"));
    }
}

TEST_CASE("a new world never replaces one that can't be checked, or that another program is playing") {
    KeptFiles files;
    Peer peer{{.dataFolder = files.folder.path}};
    Peer::Scope scope(peer);
    SaveSlots& slots = SaveSlots::Current();
    WriteFile(SaveSlots::BaselinePath(0), {});
    std::filesystem::create_symlink(SaveSlots::WorldPath(0), SaveSlots::WorldPath(0)); // a link to itself
    CHECK(slots.Choose(0) == "Error_SavesUnreadable");
    CHECK(!slots.PrepareSlot(0));
    CHECK(FileExists(SaveSlots::BaselinePath(0)));

    std::filesystem::remove(SaveSlots::WorldPath(0));
    CHECK(slots.Choose(0) == "");
    CHECK(slots.startNewGame);
    CHECK(!FileExists(SaveSlots::BaselinePath(0)));

    WriteFile(SaveSlots::WorldPath(0), {});
    SaveSlots other;
    CHECK(other.Choose(0) == "Error_SlotInUse");
    CHECK(!other.DeleteSlot(0));
    CHECK(other.Choose(1) == "");
    slots.Leave();
    CHECK(other.Choose(0) == "");
    CHECK(FileExists(SaveSlots::WorldPath(0)));
    CHECK(other.DeleteSlot(0)); // its own
}

TEST_CASE("hosts keep what they have, whether or not Steam is running") {
    KeptFiles files;
    constexpr int Money = 12345;
    const std::string OtherId = "9223372036854775809";
    std::string id;
    {
        PlayerCrew crew(1);
        crew.AwaitWorlds();
        crew.Host().Do([&] {
            id = std::to_string(LocalPlayerIdentity::GetId());
            FinanceManager::Credit(LocalPlayerIdentity::GetId(), Money, "", "Reason_Deposit_Payout");
            FinanceManager::GetOrCreateAccount(7, OtherId); // a guest with that name
        });
        CHECK(Save(crew));
    }
    Preferences preferences(files.folder / "preferences.json");
    preferences.Set("SteamPlayerId", id); // as if Steam had been running then
    preferences.Set("LocalPlayerId", OtherId);
    preferences.Flush();

    PlayerCrew crew(1);
    crew.AwaitWorlds();
    crew.Run(1);
    CHECK(crew.Host().Player()->balanceCents >= Money);
}
