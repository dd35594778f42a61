// The egg's looks apart from its shape: skins, and the life in its flesh.
#include "game/shell/EggSkin.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Material.h"
#include "engine/render/Texture.h"
#include "game/agitation/EggVitals.h"
#include "game/shell/SeasonalEggSkin.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>
#include <doctest/doctest.h>

TEST_CASE("the egg wears the skin that was asked for last, and the one before when that is taken off") {
    Peer peer({});
    Peer::Scope scope(peer);
    auto& skin = GameObject::Create("Skin").Add<EggSkin>();
    GameObject &first = GameObject::Create("First"), &second = GameObject::Create("Second");
    auto a = std::make_shared<Texture>(), b = std::make_shared<Texture>(), c = std::make_shared<Texture>();
    auto amount = [] { return Material::Global().GetFloat("_EggTextureAmount"); };
    CHECK(amount() == 0);
    skin.Wear(first, a);
    skin.Wear(second, b);
    // The first owner's request for a is dropped and c goes on top, leaving b, c. Had it been
    // replaced in place, b would still be worn.
    skin.Wear(first, c);
    CHECK(skin.Worn() == c);
    CHECK(amount() == 1);
    skin.TakeOff(first);
    CHECK(skin.Worn() == b);

    // The season's skin, but not on a one-day holiday.
    auto& season = GameObject::Create("Season").Add<SeasonalEggSkin>();
    season.skin = skin;
    season.skins = {{Holiday::Halloween, a}};
    Season::Set(Holiday::Halloween, false);
    CHECK(skin.Worn() == a);
    // The same holiday as a one-day one: the season's request has to go, which uncovers the second
    // owner's b.
    Season::Set(Holiday::Halloween, true);
    CHECK(skin.Worn() == b);
    // This was the last request, so an empty list also shows that the season left nothing behind.
    skin.TakeOff(second);
    CHECK(!skin.IsWorn());
    CHECK(amount() == 0);
}

TEST_CASE("digs make the flesh shudder, but not more often than it can") {
    Peer peer({});
    Peer::Scope scope(peer);
    GameObject& egg = GameObject::Create("Egg");
    egg.Add<EggMeshGenerator>();
    auto& vitals = egg.Add<EggVitals>();
    vitals.egg = egg.Get<EggMeshGenerator>();
    auto pulses = [&] {
        // A frame has to pass before the count, so each call also moves time on by 0.02 s. Entries
        // with a negative w are not counted.
        peer.Frame(0.02);
        auto* value = Material::Global().FindOwn("_EggPulses");
        return std::count_if(value->list.begin(), value->list.end(),
                             [](Vector4 pulse) { return pulse.w >= 0; });
    };
    // Nine ripples with no frame between them may start only one pulse, though their places
    // differ.
    for (int i = 0; i < 9; ++i) vitals.Ripple({float(i), 0, 0});
    CHECK(pulses() == 1);
    // With the frame inside pulses(), 0.32 s pass: long enough for a new pulse to be let in, yet
    // short enough for the first to be still running, hence 2.
    for (int i = 0; i < 15; ++i) peer.Frame(0.02);
    vitals.Ripple({});
    CHECK(pulses() == 2);
    for (int i = 0; i < 60; ++i) peer.Frame(0.02);
    CHECK(pulses() == 0);
}
