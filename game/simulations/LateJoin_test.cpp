#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/objects/World.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/audio/SoundPool.h"
#include "game/creatures/testing/DugEgg.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventDirector.h"
#include "game/facility/Door.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

namespace {

// What is seen of an object: its middle, and what is switched on
struct Sight {
    Vector3 middle;
    std::string parts;
};
using Sights = std::map<std::string, Sight>; // by path

// Screens only lay themselves out when somebody looks.
void LookAt(const Transform& part, const std::string& above, Sights& sights) {
    const GameObject& object = part.gameObject;
    if (!object.IsActive() || object.Get<RectTransform>() || object.Get<Player>() || object.Get<SoundPool>())
        return;
    auto* identity = object.Get<NetworkIdentity>();
    std::string way = fmt::format("{}/{} {}", above, object.name, identity ? identity->NetId() : 0);
    while (sights.contains(way)) way += "'";
    Sight sight{part.Position()};
    for (const Component* component : object.Components()) {
        if (!component->IsEnabled()) continue;
        auto* renderer = dynamic_cast<const Renderer*>(component);
        if (renderer && renderer->GetMesh()) {
            sight.middle = renderer->WorldBounds().Center();
            sight.parts += fmt::format("{} corners, ", renderer->GetMesh()->positions.size());
        }
        if (dynamic_cast<const Light*>(component)) sight.parts += "light, ";
        if (dynamic_cast<const Collider*>(component)) sight.parts += "collider, ";
    }
    sights[way] = sight;
    for (const Transform* child : part.Children()) LookAt(*child, way, sights);
}

Sights LookAround(PlayingMember& member) {
    return member.Do([] {
        Sights sights;
        for (const auto& scene : World::Current().scenes)
            for (const Transform* root : scene->Roots()) LookAt(*root, "", sights);
        for (const auto& value : Material::Global().All()) // such as how much of its costume the egg wears
            if (value.kind == MaterialValues::Value::Vector)
                sights[value.name.Text()] = {{value.vector.x, value.vector.y, value.vector.z}};
        return sights;
    });
}

using Differences = std::map<std::string, std::string>;

Differences Compare(const Sights& one, const Sights& other) {
    Differences differences;
    for (const auto& [way, sight] : one) {
        auto found = other.find(way);
        if (found == other.end())
            differences[way] = "missing";
        else if (Distance(sight.middle, found->second.middle) > 0.05f)
            differences[way] = "elsewhere";
        else if (sight.parts != found->second.parts)
            differences[way] = fmt::format("{}instead of {}", found->second.parts, sight.parts);
    }
    for (const auto& [way, sight] : other)
        if (!one.contains(way)) differences[way] = "not there for the others";
    return differences;
}

// What rests for the early one, and looks different to the late one all the time
Differences FindLasting(PlayerCrew& crew, PlayingMember& early, PlayingMember& late) {
    const Sights first = LookAround(early);
    Differences lasting = Compare(first, LookAround(late));
    for (int i = 0; i < 4; ++i) {
        crew.Run(0.3);
        const Sights now = LookAround(early);
        const Differences moved = Compare(first, now), differs = Compare(now, LookAround(late));
        std::erase_if(lasting, [&](const auto& each) {
            return moved.contains(each.first) || !differs.contains(each.first);
        });
    }
    return lasting;
}
}

// Guests load the facility from their own files. Whatever changes in it must follow from what the host sends them.
TEST_CASE("late joiners see what the others see") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &early = crew[1];
    crew.frameSeconds = 0.04;
    crew.BeginShift();
    auto join = [&] {
        PlayingMember& late = crew.Join();
        crew.AwaitWorlds();
        early.Stand({-12, 0, -12}, {0, 5, 0});
        late.Stand({-12, 0, -11}, {0, 5, 0});
        crew.Run(1);
        CHECK(LookAround(late).size() > 2000);
        for (const auto& [way, what] : FindLasting(crew, early, late)) FAIL_CHECK(way, ": ", what);
        crew.Leave(late);
    };
    host.Do([] {
        for (Door* door : GameObject::FindAll<Door>()) door->ServerOpen();
    });
    early.Stand({0, 0, -22}, {0, 1, 0}); // the party needs guests
    crew.Run(0.5);
    for (const char* id : {"PizzaPartyEvent", "EggSkinEvent", "PipeBurstEvent", "PowerCutEvent"}) {
        WorldEvent& event = *host.Do([&] { return EventDirector::Instance()->FindEvent(id); });
        host.Do([&] { EventDirector::Instance()->ServerForceRun(event, false); });
        crew.RunUntil([&] { return event.IsRunning(); }, 20);
    }
    crew.Run(30); // the towers slide out slowly, and a claw puts a hat on the egg
    join();
    host.Do([] { BreakManager::Clock()->SetTime(20, 0); });
    crew.Run(62); // the events are over, but not all that they brought, and the alarm sounds
    join();
}

// Each step of a join that takes a frame of its own costs a seventh of a second here.
TEST_CASE("players who join a busy shift on a slow machine can soon play") {
    DugEgg shift;
    shift.crew.frameSeconds = 1 / 7.0;
    PlayingMember& guest = shift.crew.Join({.delay = 0.04});
    auto canPlay = [&] { return !guest.Do([] { return LoadingScreen::Current().IsVisible(); }); };
    CHECK_FALSE(canPlay());
    shift.crew.RunUntil(canPlay, 4);
    CHECK(guest.InWorld());
}
