// Things that move by themselves, and what rides on them.
#include "game/facility/MovingPlatform.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/facility/ConveyorBelt.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("platforms follow their waypoints, back and forth or in circles") {
    struct Way {
        bool loops;
        std::vector<int> visits;
    };
    for (const Way& way : {Way{true, {0, 1, 2, 0, 1}}, Way{false, {0, 1, 2, 1, 0, 1}}}) {
        CAPTURE(way.loops);
        Peer peer({});
        Peer::Scope scope(peer);
        GameObject& object = GameObject::Create("Platform");
        auto& platform = object.Add<MovingPlatform>();
        platform.movementType = PlatformMovementType::Waypoints;
        platform.loopWaypoints = way.loops;
        for (int i = 0; i < 3; ++i) {
            platform.waypoints.push_back(&GameObject::Create("Point"));
            platform.waypoints.back()->transform.SetPosition({float(i), 0, 0});
        }
        std::vector<int> visits;
        for (int frame = 0; frame < 400 && visits.size() < way.visits.size(); ++frame) {
            Vector3 before = object.transform.Position();
            peer.Frame(0.02);
            bool rests = Distance(before, object.transform.Position()) < 1e-4f;
            int place = RoundToInt(before.x);
            if (rests && (visits.empty() || visits.back() != place)) visits.push_back(place);
        }
        CHECK(visits == way.visits);
    }
}

TEST_CASE("the trophy turns players standing on it, and the belt carries whatever is on it") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.Run(1);
    auto& trophy = *me.Do([] { return &GameObject::Find<MovingPlatform>()->transform; });
    auto& belt = *me.Do([] { return &GameObject::Find<ConveyorBelt>()->transform; });
    Vector3 edge = me.Do([&] { return trophy.Position() + Vector3(0.5f, 0.3f, 0); });
    me.Stand(edge, edge + Vector3(1, 1.4f, 0));
    auto& egg = me.Do([&]() -> GameObject& {
        GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/Items/BoardEraser"),
                                       belt.ToWorldPoint({-1.2f, -0.06f, 0}), {});
        NetworkServer::Spawn(made);
        return made;
    });
    crew.Run(1);
    Vector3 before = me.Do([&] { return me.Body()->transform.Position(); });
    Vector3 lay = me.Do([&] { return belt.ToLocalPoint(egg.transform.Position()); });
    crew.Run(2);
    CHECK(Distance(me.Do([&] { return me.Body()->transform.Position(); }), before) > 0.2f);
    CHECK(me.Do([&] { return belt.ToLocalPoint(egg.transform.Position()); }).x > lay.x + 0.5f);
}
