// Robots work for hours, with as much to do as a busy crew leaves them. None may get stuck or lost, and what they bring
// must be paid for. EGGSHIFT_HOURS makes them work longer, EGGSHIFT_SEED changes the course of events.
#include "engine/math/Random.h"
#include "game/daycycle/BreakManager.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/testing/RobotCrew.h"
#include "game/machines/DepositMachine.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/PlayerController.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/simulations/testing/FleetWatch.h"

#include <doctest/doctest.h>

#include <cstdlib>

TEST_CASE("five robots keep up with a busy crew" * doctest::test_suite("fleet-days")) {
    auto setting = [](const char* name, double usual) {
        const char* text = std::getenv(name);
        return text ? std::atof(text) : usual;
    };
    Random random(uint32_t(setting("EGGSHIFT_SEED", 1)));
    PlayerCrew crew(1);
    crew.frameSeconds = 0.05;
    PlayingMember& host = crew.Host();
    host.Do(&TakeDoorsOut);
    host.BeginShift();
    crew.Run(1);
    host.Do([&] {
        for (auto* terminal : GameObject::FindAll<GarageTerminal>()) terminal->ServerForceUnlock();
        GameObject::Find<DepositMachine>()->gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(
            *host.Body(), 0);
    });

    FleetWatch fleet;
    int dropped = 0;
    auto balance = [&] { return host.Player()->balanceCents.Get(); };
    const int seconds = int(setting("EGGSHIFT_HOURS", 0.05) * 3600);
    for (int second = 0; second < seconds; ++second) {
        crew.Run(1);
        if (host.Do(&BreakManager::IsSleepPhase)) { // the night is over at once
            host.Do([] { BreakManager::Instance()->ResetToStartOfDay(); });
            crew.Run(5);
            host.BeginShift();
        }
        host.Do([&] {
            fleet.Look();
            if (random.Value() < 0.12f) { // a piece falls off the egg, or off a scaffold
                Vector2 way = random.OnCircle() * random.Float(6.5f, 12);
                GenericPickup::ServerSpawn(Assets::LoadTemplate("Prefabs/Pickups/Crystal"),
                                           {way.x, random.Float(0, 3), way.y}, {}, {}, 0);
                ++dropped;
            }
            if (random.Value() < 0.01f) // somebody builds around the egg
                GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(
                    PieceType::Pole, {random.Int(5, 13), 0, random.Int(5, 13)}, 0, nullptr);
            if (random.Value() < 0.02f) // and comes by with a wrench
                for (BotBreakdown* robot : BotBreakdown::All())
                    while (robot->IsBroken()) robot->ServerRepair(0.25f);
        });
        if (second % 60 == 0 && std::getenv("EGGSHIFT_TELL"))
            fmt::print(stderr, "{}: {} dropped, {} lie there, {} cents; {}\n", second, dropped,
                       host.Do([] { return GameObject::FindAll<ResourcePickup>().size(); }), balance(),
                       host.Do([&] { return fleet.Tell(); }));
    }
    for (const std::string& complaint : fleet.complaints) FAIL_CHECK(complaint);
    CHECK(balance() > 2000);
    CHECK(host.Do([] { return GameObject::FindAll<ResourcePickup>().size(); }) < 40);
}
