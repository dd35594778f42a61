#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "engine/testing/Bench.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/player/InteractionStation.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/settings/DebugConsole.h"

namespace {

// How long a host usually needs for a frame while two others stand around, or drive in circles through the pit
double HostFrame(bool drive, benchmark::State& state) {
    PlayerCrew crew(3);
    crew.Run(1);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // drivers get in from afar
    GolfCart* carts[2];
    for (size_t i : {0, 1}) {
        PlayingMember& driver = crew[i + 1];
        std::string id = i == 0 ? "cart_1" : "cart_2";
        carts[i] = crew.Host().Do([&] {
            for (auto* terminal : GameObject::FindAll<GarageTerminal>())
                if (drive && terminal->TerminalId() == id) terminal->ServerForceUnlock();
            GolfCart* cart = GolfCart::Find(id);
            float side = i == 0 ? -1.0f : 1.0f; // each has its own corner
            if (drive) cart->ServerTeleportTo({-8, -1.5f, 10.5f * side}, Quaternion::Euler(0, -90 * side, 0));
            return cart;
        });
        if (!drive) continue;
        crew.Run(0.5);
        driver.Do([&] { GolfCart::Find(id)->DriverSeat()->RequestEnter(*driver.Body()); });
        driver.Hold(Key::W), driver.Hold(Key::D);
    }
    crew.Run(3);
    double usual = UsualTime(
        301, [&] { crew.Host().Frame(0.02); }, [&] { crew.Frame(); });
    for (GolfCart* cart : carts)
        if (drive && crew.Host().Do([&] { return cart->Body()->Velocity().Length(); }) < 1)
            state.SkipWithError("it did not drive");
    return usual;
}

void TwoCarts(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = HostFrame(true, state) - HostFrame(false, state);
    AimForAtMost(state, cost, 0.3, "ms");
}
BENCHMARK(TwoCarts)->Name("what two carts in motion cost a host's frame")->Iterations(1);
}
