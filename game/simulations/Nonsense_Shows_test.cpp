// Whatever a host claims about the things that players watch, its guests play on.
#include "engine/data/Wire.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/SessionMessages.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/arcade/games/ArcadeAimTrainerGame.h"
#include "game/arcade/games/ArcadeAsteroidsGame.h"
#include "game/computer/ComputerApp.h"
#include "game/computer/ScreenView.h"
#include "game/computer/testing/Desk.h"
#include "game/creatures/eyes/EyeballEvent.h"
#include "game/creatures/tentacles/TentacleEvent.h"
#include "game/events/EventDirector.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/puzzles/PuzzleLauncherApp.h"

#include <doctest/doctest.h>

TEST_CASE("a guest watches games and terminals, whatever numbers its host makes up") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    constexpr std::pair<int, float> numbers[] = {
        {INT32_MAX, 1e15f}, {INT32_MIN, -1e15f}, {-1, -1}, {60, 1e-15f}};

    constexpr int State = 8; // among the fields of a game
    for (auto [whole, real] : numbers) {
        guest.Do([&] {
            for (ArcadeGameBase* game : GameObject::FindAll<ArcadeGameBase>()) {
                LyingHost::TellNumber(*game, whole, real);
                LyingHost::Tell(*game, State, uint8_t(ArcadeGameBase::State::Playing));
            }
        });
        crew.Run(0.1);
    }

    constexpr int Occupant = 0; // among a station's
    for (const char* id : {"archive-terminal", "mail-terminal", "records-terminal", "console-terminal"}) {
        Desk desk(crew, id);
        ComputerStation& station = desk.Station(guest);
        const Transform& place = station.transform;
        guest.Stand(place.Position() + place.Forward() * 2 - place.Right(),
                    place.Position() + Vector3(0, 1.4f, 0));
        desk.SitDown(host);
        crew.Run(1); // until it has played its greeting
        CHECK(guest.Do([&] {
            auto* screen = station.gameObject.GetInChildren<ComputerApp>()->gameObject.Get<RectTransform>();
            return IsScreenInView(*screen, 10);
        }));
        for (auto [whole, real] : numbers) {
            guest.Do([&] {
                LyingHost::TellNumber(*station.gameObject.GetInChildren<ComputerApp>(), whole, real);
                LyingHost::TellNumber(station, whole, real);
                LyingHost::Tell(station, Occupant, host.Body()->NetId());
            });
            crew.Run(0.1);
        }
        desk.StandUp(host);
    }
    CHECK(guest.InWorld());
}

template <class Kind>
static void TellEvent(const Kind& event, const WireWriter& message) {
    EventDirector& director = *EventDirector::Instance();
    auto place = std::ranges::find(director.Events(), &event, &Ref<WorldEvent>::Get);
    LyingHost::Call(director, "RpcEventMessage", int(place - director.Events().begin()), message.bytes);
}

TEST_CASE("a guest sees no more than there can be, however much its host reports") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.AwaitWorlds();

    auto erupt = [&](uint32_t count, const TentacleEvent::Arm& arm) {
        return guest.Do([&] {
            auto& event = *GameObject::Find<TentacleEvent>();
            WireWriter message;
            message.Byte(uint8_t(TentacleEvent::Msg::Erupt));
            message.Fixed32(count);
            for (uint32_t i = 0; i < count; ++i) TypeOf<TentacleEvent::Arm>().Write(message, &arm);
            TellEvent(event, message);
            return event.Arms().size();
        });
    };
    CHECK(erupt(1000, {{0, 3, 0}, {0, 1, 0}}) == 0);
    CHECK(erupt(2, {{0, 1e15f, 0}, {0, 1, 0}}) == 0);
    CHECK(erupt(2, {{0, 3, 0}, {0, 1e15f, 0}, 1e15f, 0, 1e15f, 1e15f}) == 2);
    crew.Run(0.5);

    CHECK(guest.Do([] {
        auto& event = *GameObject::Find<EyeballEvent>();
        constexpr uint32_t Count = 1000;
        WireWriter message;
        message.Byte(uint8_t(EyeballEvent::Msg::Open));
        message.Fixed32(Count);
        for (uint32_t i = 0; i < Count * 8; ++i)
            message.Float(1); // for each: a place, a direction, its size and delay
        TellEvent(event, message);
        return event.Eyes().empty();
    }));

    guest.Do([] {
        auto& rocks = *GameObject::Find<ArcadeAsteroidsGame>();
        auto& targets = *GameObject::Find<ArcadeAimTrainerGame>();
        for (int i = 0; i < 1000; ++i) {
            LyingHost::Call(rocks, "RpcSpawnAsteroid", ArcadeAsteroidsGame::Asteroid{.id = uint8_t(i)});
            LyingHost::Call(targets, "RpcSpawnTarget", uint8_t(i), Vector2(), Vector2());
        }
        CHECK(rocks.AsteroidCount() == 256);
        CHECK(targets.TargetCount() == 256);
    });
    crew.Run(0.1);
    CHECK(guest.HasWorld());
}

// Laying out a long text takes a while, and some megabytes. The scene only contains a few.
TEST_CASE("a host can create only so many screens to write on") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.AwaitWorlds();
    guest.Do([] {
        const GameObject& original = *Assets::LoadTemplate("Prefabs/Puzzles/Launcher");
        WireWriter spawn;
        for (uint32_t i = 0; i < 100; ++i) LyingHost::WriteSpawn(spawn, 1'000'000 + i, original);
        WireReader reader(spawn.bytes);
        ClientObjects::Receive(SessionMessage::Spawn, reader);
        CHECK(GameObject::FindAll<PuzzleLauncherApp>().size() <= 30);
    });
}
