#include "game/effects/ToggleableLight.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/MeshRenderer.h"
#include "game/day/GamePause.h"
#include "game/effects/testing/Flashes.h"

#include <doctest/doctest.h>

namespace {

// A lamp, with a record of when it was dark.
struct Room {
    Peer peer{{}};
    Peer::Scope scope{peer};
    GameObject& bulb = GameObject::Create("bulb");
    ToggleableLight* lamp = nullptr;

    explicit Room(uint32_t seed) {
        GameObject& object = GameObject::Create("lamp");
        object.SetActive(false);
        lamp = &object.Add<ToggleableLight>();
        lamp->lightObjects = {bulb};
        auto& glass = object.Add<MeshRenderer>();
        glass.materials = {std::make_shared<Material>()};
        lamp->emissiveTargets = {{glass, 0}};
        lamp->flickerSeed = seed;
        object.SetActive(true);
    }
    std::string Watch(float seconds) {
        std::string seen;
        for (float t = 0; t < seconds; t += 0.04f) {
            peer.Frame(0.04);
            seen += bulb.IsActive() ? '*' : '.';
        }
        return seen;
    }
};
double ShareOfDark(const std::string& seen) {
    return double(std::count(seen.begin(), seen.end(), '.')) / double(seen.size());
}
std::vector<float> LightOf(const std::string& seen) {
    std::vector<float> light;
    for (char each : seen) light.push_back(each == '*');
    return light;
}
}

TEST_CASE("a lamp flickers alike for everybody, and dies when it should") {
    Room room(7), other(7), third(8);
    CHECK(ShareOfDark(room.Watch(1)) == 1); // until it is switched on
    CHECK(other.Watch(1).size() == 25);
    third.Watch(1);
    for (Room* each : {&room, &other, &third}) {
        Peer::Scope scope(each->peer);
        each->lamp->SetOn(true);
        CHECK(each->bulb.IsActive());
    }
    std::string seen = room.Watch(300);
    CHECK(seen == other.Watch(300));
    CHECK(seen != third.Watch(300));
    CHECK(ShareOfDark(seen) > 0.0005);
    CHECK(ShareOfDark(seen) < 0.02);

    Peer::Scope scope(room.peer);
    room.lamp->SetDying(GameTime::Now() + 20, 10);
    CHECK(ShareOfDark(room.Watch(8)) < 0.1);
    std::string dying = room.Watch(10);
    CHECK(ShareOfDark(room.Watch(10)) > 0.7);
    room.lamp->SetDying(0, 10);
    room.lamp->SetSputtering(true);
    std::string sputtering = room.Watch(40);
    CHECK(ShareOfDark(sputtering) == doctest::Approx(0.3).epsilon(0.2));
    for (const std::string& each : {seen, dying, sputtering}) CHECK(MostFlashes(LightOf(each), 0.04) <= 3);
    room.lamp->SetOn(false);
    CHECK(!room.bulb.IsActive());
    CHECK(room.lamp->gameObject.Get<MeshRenderer>()->Overrides(0).GetColor("_EmissionColor").r == 0);
}
