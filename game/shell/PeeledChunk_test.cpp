// Pieces of shell, from the egg to the floor.
#include "game/shell/PeeledChunk.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/settings/DebugConsole.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"

#include <doctest/doctest.h>

TEST_CASE("the box round a slab is aligned with it") {
    Quaternion turn = Quaternion::Euler(20, 35, 50);
    std::vector<Vector3> points;
    // The three bits of i choose the signs of a corner: 5 gives (2, -0.1, 1) before the turn. The
    // half sizes 2, 0.1 and 1 make the expected box 4 by 0.2 by 2.
    for (int i = 0; i < 8; ++i)
        points.push_back(turn * Vector3(i & 1 ? 2.0f : -2.0f, i & 2 ? 0.1f : -0.1f, i & 4 ? 1.0f : -1.0f) +
                         Vector3{1, 2, 3});
    auto box = PeeledChunk::ComputeOBB(points, turn.Up());
    CHECK(Distance(box.centre, {1, 2, 3}) < 0.001f);
    CHECK(Distance(box.size, {4, 0.2f, 2}) < 0.001f);
    // The long axis may come out pointing either way, hence Abs. Up follows the axis passed in, so
    // its sign is checked.
    CHECK(Abs(Dot(box.rotation.Right(), turn.Right())) > 0.999f);
    CHECK(Dot(box.rotation.Up(), turn.Up()) > 0.999f);
}

TEST_CASE("a peeled piece falls, rests, and is worth its area to everybody") {
    PlayerCrew crew(2);
    auto isReady = [](PlayingMember& member) {
        // InWorld() comes first, because the finds inside Do() are dereferenced without a check.
        return member.InWorld() && member.Do([] {
            return GameObject::Find<EggShellManager>()->IsInitialized() &&
                   GameObject::Find<EggShellSync>()->ClientReplayDone();
        });
    };
    crew.RunUntil([&] { return isReady(crew[0]) && isReady(crew[1]); }, 60);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    float area = 0;
    crew.Host().Do([&] {
        auto& sync = *GameObject::Find<EggShellSync>();
        // The listener is added before the first request, so that no peeled area is missed. It
        // sums into a local of the test, which therefore has to outlive the rest of the run.
        EggShellSync::ServerShellPeeledArea().Add(&sync, [&](float peeled) { area += peeled; });
        sync.RequestHitChunk(12, 0);
    });
    crew.Run(0.2);
    std::vector<int> pieces;
    for (int id = 30; id < 33; ++id)
        crew.Host().Do([&] { GameObject::Find<EggShellSync>()->RequestHitChunk(id, 100); });
    crew.Run(0.5);
    // The host made the hits, but the second member asks for the peeling, so the requests also
    // have to work from a client.
    for (int id = 30; id < 33; ++id)
        crew[1].Do([&] { GameObject::Find<EggShellSync>()->RequestPeelChunk(id, nullptr); });
    crew.Run(0.5);
    CHECK(crew[1].Do([] { return GameObject::FindAll<PeeledChunk>().size(); }) == 3);
    // A piece that comes to rest stops being a PeeledChunk, so none left on either peer means that
    // all have become pickups.
    crew.RunUntil(
        [&] {
            return crew[0].Do([] { return !GameObject::Find<PeeledChunk>(); }) &&
                   crew[1].Do([] { return !GameObject::Find<PeeledChunk>(); });
        },
        40);

    for (size_t i = 0; i < 2; ++i) {
        int units = 0;
        crew[i].Do([&] {
            std::vector<ResourcePickup*> lying = GameObject::FindAll<ResourcePickup>();
            CHECK(lying.size() == 3);
            for (ResourcePickup* piece : lying) {
                CHECK(piece->Type == ResourceType::EggShell);
                CHECK(piece->SourceId >= 30);
                CHECK(piece->gameObject.GetInChildren<BoxCollider>());
                units += piece->Units;
                // The same pickup is looked up by its id on the other peer, 1 - i being 1 for 0
                // and 0 for 1. Both must have it within 0.01 of the same place.
                Vector3 other = crew[1 - i].Do([&] {
                    return ResourcePickupManager::Instance()->GetPickup(piece->Id)->transform.Position();
                });
                CHECK(Distance(piece->transform.Position(), other) < 0.01f);
            }
        });
        // Three areas converted one by one are compared with a single conversion of their sum, so
        // a difference of about 2 percent is allowed.
        CHECK(units == doctest::Approx(crew.Host().Do([&] {
                           return ResourcePickupManager::Instance()->AreaToUnits(area);
                       })).epsilon(0.02));
    }
}

TEST_CASE("nothing thrown at the shell gets behind it") {
    SessionCrew crew(1);
    SessionMember& host = crew.Host();
    crew.AwaitWorlds();
    // The seed is fixed, so each run throws the same bodies.
    Random random(3);
    std::vector<Ref<Rigidbody>> thrown;
    auto shell = [&] { return GameObject::Find<EggShellManager>()->transform.Position(); };
    host.Do([&] {
        constexpr Vector3 sizes[] = {
            {0.12f, 0.06f, 0.12f}, {0.3f, 0.1f, 0.3f}, {0.05f, 0.05f, 0.8f}, {0.2f, 0.2f, 0.2f}};
        for (int i = 0; i < 200; ++i) {
            Vector3 way = random.OnSphere();
            // Everything comes from the level of the shell's centre or above, and rather from the
            // side: (0.6, -0.8, 0) becomes (0.6, 0.48, 0), then about (0.78, 0.62, 0).
            way = Vector3{way.x, Abs(way.y) * 0.6f, way.z}.Normalized();
            GameObject& object = GameObject::Create("Thrown");
            object.transform.SetPose(shell() + way * random.Float(7, 10),
                                     Quaternion::Euler(random.Float(0, 360), random.Float(0, 360), 0));
            object.Add<BoxCollider>().SetBox({}, sizes[i % 4]);
            thrown.push_back(object.Add<Rigidbody>());
            // The velocity points back at the centre. At a speed of 20 a body covers 0.4 in 0.02
            // s, eight times the thinnest side of 0.05, so fast thin ones could skip through a
            // thin wall.
            thrown.back()->SetVelocity(way * -random.Float(5, 20));
        }
    });
    crew.Run(3);
    host.Do([&] {
        for (const Ref<Rigidbody>& body : thrown) {
            REQUIRE(body);
            Vector3 place = body->transform.Position(), outward = (place - shell()).Normalized();
            constexpr float Behind = 10; // the ray comes from there
            RaycastHit hits[64];
            // The ray starts 10 outside the body and runs through it to the shell's centre, so the
            // body's own place is at distance 10. Shell hit at 10.1 lies beneath the body, as it
            // should; shell hit at 9.5 would mean that the body got behind it. The 0.02 leaves
            // room for slight sinking in.
            size_t count = Physics::RaycastAll(place + outward * Behind, -outward, hits,
                                               Behind + Distance(place, shell()));
            bool meetsShell = false;
            for (const RaycastHit& hit : std::span(hits, count)) {
                if (!hit.collider->gameObject.Get<EggShellChunk>()) continue;
                meetsShell = true;
                CHECK(hit.distance > Behind - 0.02f);
            }
            // Without this, a body with no shell on its line to the centre would pass unnoticed.
            CHECK(meetsShell);
        }
    });
}
