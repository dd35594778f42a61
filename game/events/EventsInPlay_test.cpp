// What players notice of some events
#include "engine/geometry/Mesh.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/broadcast/PAHistory.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/effects/ToggleableLight.h"
#include "game/events/EventDirector.h"
#include "game/facility/Door.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/tools/Flashlight.h"

#include <doctest/doctest.h>

#include <algorithm>

namespace {
void Force(PlayingMember& host, const char* id) {
    host.Do([&] {
        EventDirector& director = *EventDirector::Instance();
        director.ServerForceRun(*director.FindEvent(id), false);
    });
}
}

TEST_CASE("when the power fails, everybody can fetch a lamp that works, even if others are behind boards") {
    for (int players : {1, 4}) {
        PlayerCrew crew(players);
        PlayingMember& host = crew.Host();
        crew.BeginShift();
        auto lamps = [&] {
            return host.Do([] { return int(GameObject::FindAll<Flashlight>(true).size()); });
        };
        auto shining = [&] {
            return host.Do([] {
                auto all = GameObject::FindAll<Flashlight>();
                return std::ranges::count_if(
                    all, [](Flashlight* lamp) { return lamp->gameObject.Get<ToggleableLight>()->IsOn(); });
            });
        };
        int before = lamps();
        auto shoneBefore = shining();
        host.Do([] { BreakManager::Clock()->SetTime(12, 0); });
        Force(host, "PowerCutEvent");
        crew.Run(40);
        CHECK(lamps() - before == players);
        CHECK(shining() - shoneBefore == players);
        host.Do([] { // the way there is open, even on the first day
            CHECK(std::ranges::any_of(GameObject::FindAll<Door>(), [](const Door* door) {
                return door->DoorId() == "shop" && door->IsOpen();
            }));
            CHECK(HudWaypoints::IsShowing("dispenser"));
            HudWaypoints::Clear("dispenser");
        });
        // Nobody has taken them. Next time they are still there, and so is the mark.
        host.Do([] { EventDirector::Instance()->ServerEndAll("", false); });
        Force(host, "PowerCutEvent");
        crew.Run(20);
        CHECK(lamps() - before == players);
        if (players == 1) crew.Join(); // players who join now need a lamp, too
        crew.AwaitWorlds();
        for (size_t i = 0; i < crew.Size(); ++i)
            CHECK(crew[i].Do([] { return HudWaypoints::IsShowing("dispenser"); }));
    }
}

TEST_CASE(
    "the return of the light is told by day, but not when a power cut ends with the bell for the night") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    auto timesTold = [&] {
        crew.Run(40); // until all other announcements are over
        return host.Do([] { return PAHistory::TimesSaid("PowerRestored"); });
    };
    host.Do([] { BreakManager::Clock()->SetTime(12, 0); });
    Force(host, "PowerCutEvent");
    crew.Run(40);
    host.Do([] { EventDirector::Instance()->ServerEndAll("", false); });
    CHECK(timesTold() == 1);
    Force(host, "PowerCutEvent");
    crew.Run(40);
    host.Do([] { BreakManager::Clock()->SetTime(BreakManager::Clock()->SleepHour(), 0); });
    CHECK(timesTold() == 1);
    CHECK(host.Do([] { return BreakManager::IsSleepPhase(); }));
}

TEST_CASE("players see the magnet's field around the egg") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    crew.Run(0.5);
    Force(host, "MagneticFieldEvent");
    crew.Run(4.5);
    host.Do([] {
        for (MeshRenderer* renderer : GameObject::FindAll<MeshRenderer>())
            if (renderer->gameObject.name == "MagneticFieldHull")
                CHECK(renderer->GetMesh()->GetBounds().Size().y > 5); // without bounds, the hull is never drawn
    });
}
