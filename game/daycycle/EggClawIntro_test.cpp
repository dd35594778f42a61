// The first shift's egg. EGGSHIFT_PICTURES=FOLDER saves pictures there.
#include "game/daycycle/EggClawIntro.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/day/GamePause.h"
#include "game/daycycle/BreakManager.h"
#include "game/notices/testing/Told.h"
#include "game/player/testing/TakePicture.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/SpikeLightBudget.h"

#include <algorithm>
#include <doctest/doctest.h>

static void TakePicture(PlayerCrew& crew, PlayingMember& member, int second) {
    TakePicture(crew, member, "claw-" + std::to_string(second), {15, 3, -16}, {0, 12, 0});
}

TEST_CASE("the first shift's egg lands at the same time for all, even for players who join while it comes down") {
    PlayerCrew crew(1);
    crew.frameSeconds = 0.05;
    PlayingMember& host = crew.Host();
    auto heightIn = [](PlayingMember& member) {
        return member.Do([] { return GameObject::Find<EggTerrain>()->transform.Position().y; });
    };
    float rest = heightIn(host);
    auto hearsClaw = [] {
        return std::ranges::any_of(GameObject::FindAll<AudioSource>(), [](const AudioSource* source) {
            return source->clip && source->clip->name == "ClawDescend";
        });
    };
    auto open = [&] {
        host.Do([] { BreakManager::ServerReportLobbyDoor(true); });
        crew.Run(0.1);
    };
    open();
    host.Stand({0, 0, -15}, {0, 1, 0});
    CHECK(heightIn(host) > rest + 60);
    PlayingMember& guest = crew.Join();
    crew.RunUntil([&] { return guest.InWorld(); }, 10);
    double landing = host.Do(&BreakManager::EggTouchdownTime) - host.Do(&GameTime::Now) + crew.Now();
    for (int second : {12, 18, 22}) {
        crew.Run(landing - 23 + second - crew.Now());
        TakePicture(crew, host, second);
        CHECK(heightIn(host) > rest);
        CHECK(host.Do(hearsClaw));
        CHECK(heightIn(guest) == doctest::Approx(heightIn(host)).epsilon(0.02));
        CHECK_FALSE(guest.Do(&BreakManager::IsWorkHudShown));
        CHECK(IsTold(host, "Tip_EggArrives") == (second > 12)); // players who look up must see it coming
    }
    crew.Run(landing + 0.1 - crew.Now());
    CHECK(heightIn(host) == rest);
    CHECK(guest.Do(&BreakManager::IsWorkHudShown));
    CHECK(guest.Do(&SpikeLightBudget::IsFlickering)); // the whole hall shakes
    crew.Run(1);
    TakePicture(crew, host, 24);
    crew.Run(20);
    CHECK(heightIn(guest) == rest);
}
