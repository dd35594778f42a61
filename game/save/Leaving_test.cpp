// What happens to a world whose session ends at an odd moment.
#include "game/daycycle/BreakManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/save/testing/KeptWorld.h"

#include <doctest/doctest.h>

// Until the menu is loaded or the program has ended, the facility's routines keep running in what is left of it.
TEST_CASE("a night whose host has left saves nothing") {
    KeptFiles files;
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    crew.Run(1);
    REQUIRE(Save(crew));
    std::string world = ReadWorld(host);

    host.Do([] { BreakManager::Instance()->ServerForceSleep(0, false); });
    crew.Run(1);
    REQUIRE(host.Do(&BreakManager::GasTriggered));
    host.Do([] { MyNetworkManager::Instance()->StopHost(); });
    crew.Run(8);
    CHECK(ReadWorld(host) == world);
}

TEST_CASE("a night that is being saved when the program ends is saved") {
    KeptFiles files;
    {
        PlayerCrew crew(1);
        crew.AwaitWorlds();
        crew.Host().Do([] { SaveManager::Instance()->SaveCheckpoint(); });
    }
    CHECK(std::filesystem::exists(files.folder / "world_slot0.json"));
}
