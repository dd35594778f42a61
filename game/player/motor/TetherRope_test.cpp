// A cord that bends around pillars of all shapes, and comes free again.
#include "game/player/motor/TetherRope.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/SphereCollider.h"

#include <doctest/doctest.h>

// The hand circles each pillar at the anchor's distance, and the cord has to gain bends on the far
// side and lose them on the way back.
TEST_CASE("a cord bends around whatever is in its way, and straightens on the way back") {
    for (const char* shape : {"box", "ball", "capsule"}) {
        INFO(std::string(shape));
        Peer peer({});
        Peer::Scope scope(peer);
        GameObject& pillar = GameObject::Create("Pillar");
        if (shape == std::string_view("box"))
            pillar.Add<BoxCollider>().SetBox({}, {1, 4, 1});
        else if (shape == std::string_view("ball"))
            pillar.Add<SphereCollider>().SetSphere({}, 0.6f);
        else
            pillar.Add<CapsuleCollider>().SetCapsule({}, 0.6f, 4);

        auto& rope = GameObject::Create("Rope").Add<TetherRope>();
        GameObject &anchor = GameObject::Create("Anchor"), &hand = GameObject::Create("Hand");
        anchor.transform.SetPosition({0, 0.1f, -3});
        rope.startPoint = &anchor;
        rope.endPoint = &hand;
        rope.WrappingEnabled = true;

        auto walkTo = [&](float from, float to) {
            // Steps of 3 degrees with a frame after each let LateUpdate follow the hand gradually.
            // The way out ends at 168, the way back exactly at 20.
            for (float angle = from; from < to ? angle <= to : angle >= to; angle += from < to ? 3 : -3) {
                hand.transform.SetPosition(Quaternion::Euler(0, angle, 0) * Vector3(0, 0.1f, -3));
                peer.Frame(0.02);
            }
        };
        walkTo(0, 170);
        CHECK(rope.WrapCount() >= 1);
        CHECK(rope.GetRopeLength() > Distance(anchor.transform.Position(), hand.transform.Position()));
        // The straight distance is about 5.97 here, so the limit leaves room for the way around
        // the pillar but not for a wide detour.
        CHECK(rope.GetRopeLength() < 7.5f);
        std::vector<Vector3> path;
        rope.GetPath(path);
        CHECK(path.size() == size_t(rope.WrapCount()) + 2);
        // The point before the hand is the last bend, which both calls copy from the same entry,
        // so the distance is exactly 0.
        CHECK(Distance(rope.GetSwingPivot(), path[path.size() - 2]) == 0);
        walkTo(170, 20);
        // At 20 degrees the straight line passes about 2.95 from the pillar's axis, so nothing
        // holds a bend.
        CHECK(rope.WrapCount() == 0);
    }
}
