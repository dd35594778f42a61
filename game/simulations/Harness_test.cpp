// The tools that developers let loose on the egg
#include "engine/data/Files.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/agitation/AgitationManager.h"
#include "game/day/GamePause.h"
#include "game/machines/DepositMachine.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shell/EggShellManager.h"
#include "game/simulations/CrewSimHarness.h"
#include "game/simulations/EggMiningLoadHarness.h"
#include "game/simulations/HazardTestHarness.h"
#include "game/terrain/EggTerrain.h"

#include <doctest/doctest.h>
#include <filesystem>

namespace {
template <class Harness>
Harness& FindHarness(PlayingMember& member) {
    return *member.Do([] { return GameObject::Find<Harness>(); });
}
}

TEST_CASE("a simulated crew works without players, and leaves the game as it was" *
          doctest::test_suite("harnesses")) {
    TemporaryFolder folder{"crewsim"};
    CrewMember::hostFolder = folder.path;
    PlayerCrew crew(1);
    CrewMember::hostFolder.clear();
    PlayingMember& host = crew.Host();
    crew.frameSeconds = 0.1;
    crew.AwaitWorlds();
    auto& harness = FindHarness<CrewSimHarness>(host);
    host.Do([&] {
        harness.Hire({{.label = "Ada", .diggingShare = 1}, {.label = "Bertram", .diggingShare = 1}}, 1);
        harness.Run();
        CHECK(AgitationManager::CrewSizeOverride() == 2);
        CHECK(DepositMachine::AcceptWithoutBadge());
        Time::SetScale(3); // it sets its own pace
    });
    crew.Run(90); // the egg comes first
    CHECK(host.Do(&Time::Scale) == 1);
    CHECK(harness.Counted().shellHits > 5);
    CHECK(harness.Counted().peels > 5);
    CHECK(host.Do(&AgitationManager::Agitation01) > 0);

    host.Do([&] { harness.Stop(); });
    CHECK(host.Do(&AgitationManager::CrewSizeOverride) == 0);
    CHECK(!host.Do(&DepositMachine::AcceptWithoutBadge));
    int swings = harness.Counted().shellHits;
    crew.Run(5);
    CHECK(harness.Counted().shellHits == swings);

    std::string table;
    for (const auto& file : std::filesystem::directory_iterator(folder.path + "/CrewSim"))
        table = ReadTextFile(file.path());
    CHECK(table.starts_with("realSeconds,day,clock,kind,gauge,stationSolvesUsed,detail\n"));
    CHECK(table.find(",1,06:00,sample,0,0,\"totals: digs 0") != table.npos);
}

TEST_CASE("a game stays paused when a simulated crew starts or stops" * doctest::test_suite("harnesses")) {
    PlayingMember::playsAlone = true;
    PlayerCrew crew(1);
    PlayingMember::playsAlone = false;
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    auto& harness = FindHarness<CrewSimHarness>(host);
    for (bool comes : {true, false}) {
        host.Do(&GamePause::Pause);
        host.Do([&] { comes ? harness.Run() : harness.Stop(); });
        CHECK(host.Do(&Time::Scale) == 0);
        host.Do(&GamePause::Resume);
        CHECK(host.Do(&Time::Scale) == 1);
    }
    host.Do([&] { harness.Run(); });
    host.Do([&] { harness.Stop(); });
    CHECK(host.Do(&Time::Scale) == 1);
}

TEST_CASE("harnesses break the egg open everywhere, or where the player looks" *
          doctest::test_suite("harnesses")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    auto& hazard = FindHarness<HazardTestHarness>(host);
    host.Stand({0, -1.5f, -8}, {0, 3, 0});
    crew.Run(1);
    Vector3 seen(0, 2, -3.5f);
    CHECK(!host.Do([&] { return hazard.FleshExposedAt(seen); }));
    host.Do([&] { hazard.MineTargetSpot(); });
    crew.RunUntil([&] { return !hazard.IsRunning(); }, 40);
    CHECK_MESSAGE(hazard.Status().find("level reached, flesh exposed") != std::string::npos, hazard.Status());
    CHECK(host.Do([&] { return hazard.FleshExposedAt(seen); }));

    auto& load = FindHarness<EggMiningLoadHarness>(host);
    load._siteCount = 3;
    host.Do([&] { load.MineSession(); });
    crew.RunUntil([&] { return !load.IsRunning(); }, 20);
    CHECK(load.Status().starts_with("done: sites 3/3"));

    // A player who joins then has the same egg.
    PlayingMember& guest = crew.Join();
    crew.AwaitWorlds();
    crew.Run(3);
    auto egg = [](PlayingMember& member) {
        return member.Do([] {
            std::vector<int> ids;
            GameObject::Find<EggShellManager>()->CollectActiveChunkIds(ids);
            return std::pair(ids, GameObject::Find<EggTerrain>()->CaptureSnapshot().deltas);
        });
    };
    CHECK(egg(host).first.size() > 60); // 30 have become this many
    CHECK(egg(host) == egg(guest));
    auto& refused = FindHarness<EggMiningLoadHarness>(guest);
    guest.Do([&] { refused.MineSession(); });
    CHECK(refused.Status() == "host only");
}
