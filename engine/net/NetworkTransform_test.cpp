// A ball that one peer moves, as another sees it over a bad line.
#include "engine/net/NetworkTransform.h"

#include "engine/data/Wire.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"

#include <doctest/doctest.h>

namespace {

TestContent BallContent() {
    return {{"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}}})"},
            {"Prefabs/Ball", R"({"components": {"NetworkIdentity": {}, "NetworkTransform": {"mover": "Owner"},
                                                "Rigidbody": {}, "SphereCollider": {}}})"}};
}

struct BallGame {
    TestContent content = BallContent();
    Crew<> crew{1, content.path};
    CrewMember& host = crew.Host();
    CrewMember& owner = crew.Join({.delay = 0.08, .jitter = 0.01, .loss = 0.05});
    CrewMember& watcher = crew.Join({.delay = 0.08, .jitter = 0.01, .loss = 0.05});

    BallGame() {
        crew.RunUntil([&] { return owner.InWorld() && watcher.InWorld(); }, 10);
        host.Do([] {
            NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Ball"), {0, 5, 0}, {}));
        });
        crew.Run(0.5);
    }
    static NetworkTransform& Ball(CrewMember& member) {
        return member.Do([]() -> NetworkTransform& { return *GameObject::Find<NetworkTransform>(); });
    }
    static Vector3 Place(CrewMember& member) {
        return member.Do([&] { return Ball(member).transform.Position(); });
    }
    static bool Simulates(CrewMember& member) {
        return !Ball(member).gameObject.Get<Rigidbody>()->IsKinematic();
    }
    void Give(int connection) {
        host.Do([&] {
            NetworkServer::SetOwner(Ball(host).gameObject, NetworkServer::FindConnection(connection));
        });
    }
    // Moves the ball evenly along x, and returns the steps that the member saw.
    std::vector<float> Roll(CrewMember& mover, CrewMember& seenBy, float speed, double seconds) {
        std::vector<float> steps;
        float last = Place(seenBy).x;
        for (double t = 0; t < seconds; t += crew.frameSeconds) {
            mover.Do([&] {
                Transform& ball = Ball(mover).transform;
                ball.SetPosition(ball.Position() + Vector3(speed * 0.02f, 0, 0));
            });
            crew.Frame();
            float now = Place(seenBy).x;
            steps.push_back(now - last);
            last = now;
        }
        return steps;
    }
};
}

TEST_CASE("a moving ball glides over a bad line, and stops where it was stopped") {
    BallGame game;
    game.Give(1);
    game.crew.Run(0.5);
    CHECK(game.Simulates(game.owner));
    CHECK(!game.Simulates(game.host));
    CHECK(!game.Simulates(game.watcher));
    for (CrewMember* member : {&game.owner, &game.host})
        member->Do([&] { game.Ball(*member).gameObject.Get<Rigidbody>()->SetKinematic(true); });

    std::vector<float> steps = game.Roll(game.owner, game.watcher, 3, 10);
    // It sets out within half a second, and then each frame's step is close to the true 0.06 m, except when
    // several poses in a row are lost.
    auto isUneven = [](float step) { return step < 0.05f || step > 0.07f; };
    CHECK(std::count_if(steps.begin() + 25, steps.end(), isUneven) < 10);
    float behind = game.Place(game.owner).x - game.Place(game.watcher).x;
    CHECK(behind > 0);
    CHECK(behind < 3 * 0.5f);

    // It doesn't run on or come back either.
    float last = game.Place(game.watcher).x;
    for (int i = 0; i < 50; ++i) {
        game.crew.Frame();
        CHECK(game.Place(game.watcher).x >= last);
        last = game.Place(game.watcher).x;
    }
    CHECK(game.Place(game.watcher) == game.Place(game.owner));
    CHECK(game.Place(game.host) == game.Place(game.owner));
}

TEST_CASE("after a teleport, a reset or a new owner, no earlier pose moves the ball") {
    BallGame game;
    game.Give(1);
    game.crew.Run(0.5);
    for (CrewMember* member : {&game.owner, &game.host})
        member->Do([&] { game.Ball(*member).gameObject.Get<Rigidbody>()->SetKinematic(true); });
    game.Roll(game.owner, game.watcher, 3, 1);

    // The server takes it away while the owner is still moving it.
    game.host.Do([&] { game.Ball(game.host).Teleport({100, 0, 0}, {}); });
    CHECK(game.Place(game.host).x == 100);
    bool arrived = false;
    for (int i = 0; i < 100; ++i) {
        game.Roll(game.owner, game.watcher, 1, 0.02);
        CHECK(game.Place(game.host).x >= 100);
        float seen = game.Place(game.watcher).x;
        arrived |= seen >= 100;
        CHECK((seen < 10 || seen >= 100)); // nobody sees it in between
        if (arrived) CHECK(seen >= 100);
    }
    CHECK(arrived);

    // One peer resets: poses on their way are dropped, later ones count.
    game.watcher.Do([&] {
        game.Ball(game.watcher).transform.SetPosition({-50, 0, 0});
        game.Ball(game.watcher).Reset();
    });
    game.Roll(game.owner, game.watcher, 1, 0.08);
    CHECK(game.Place(game.watcher).x == -50);
    game.Roll(game.owner, game.watcher, 1, 1);
    CHECK(game.Place(game.watcher).x > 100);

    // The host takes over: it simulates at once, and the old owner's poses no longer move anything.
    game.Roll(game.owner, game.watcher, 3, 0.5);
    game.Give(0);
    Vector3 taken = game.Place(game.host);
    CHECK(game.host.Do([&] { return game.Ball(game.host).MovesHere(); }));
    game.Roll(game.owner, game.watcher, 3, 0.1);
    CHECK(game.Place(game.host) == taken);
    game.crew.Run(1);
    CHECK(game.Place(game.watcher) == taken);
    CHECK(game.Place(game.owner) == taken);
}

TEST_CASE("exactly one peer simulates the ball, apart from those that disable its transform") {
    BallGame game;
    struct {
        MovedBy mover;
        int owner;
        std::string simulating;
    } cases[] = {{MovedBy::Server, 1, "host"},    {MovedBy::Owner, 1, "client 1"},
                 {MovedBy::Owner, 2, "client 2"}, {MovedBy::Owner, 0, "host"},
                 {MovedBy::Owner, -1, "host"},    {MovedBy::Server, -1, "host"}};
    for (auto& [mover, owner, simulating] : cases) {
        for (size_t i = 0; i < game.crew.Size(); ++i)
            game.crew[i].Do([&, mover = mover] { game.Ball(game.crew[i]).mover = mover; });
        game.crew.Frame();
        game.Give(owner);
        CHECK(game.Simulates(game.host) == (simulating == "host")); // on the server at once
        game.crew.Run(0.5);
        std::string found;
        for (size_t i = 0; i < game.crew.Size(); ++i)
            if (game.Simulates(game.crew[i])) found += game.crew[i].peer.options.name;
        CHECK(found == simulating);
    }
    game.watcher.Do([&] { game.Ball(game.watcher).SetEnabled(false); });
    CHECK(game.Simulates(game.watcher));
    game.watcher.Do([&] { game.Ball(game.watcher).SetEnabled(true); });
    CHECK(!game.Simulates(game.watcher));
}

TEST_CASE("poses of moving objects are small and accurate, and none is outside the world") {
    Random random(3);
    for (int i = 0; i < 1000; ++i) {
        SentPose pose{{random.Float(-40.0f, 40.0f), random.Float(-2.0f, 20.0f), random.Float(-40.0f, 40.0f)},
                      Quaternion::Euler(random.Float(0.0f, 360.0f), random.Float(0.0f, 360.0f), 0),
                      0xfffffff0u + uint32_t(i)};
        MovingPose moving(pose);
        SentPose read = moving.Unpack(pose.time + 200);
        CHECK(Distance(read.position, pose.position) < 0.001f);
        CHECK(Distance(read.rotation.Forward(), pose.rotation.Forward()) < 0.001f);
        CHECK(read.time == pose.time);
        WireWriter writer;
        TypeOf<MovingPose>().Write(writer, &moving);
        CHECK(writer.bytes.size() <= 22);
    }

    BallGame game;
    game.Give(1);
    game.crew.Run(0.5);
    Vector3 before = game.Place(game.host);
    for (float far : {1e5f, 1e13f}) { // its owner puts it there
        game.owner.Do([&] {
            game.Ball(game.owner).gameObject.Get<Rigidbody>()->SetKinematic(true);
            game.Ball(game.owner).transform.SetPosition({far, 0, 0});
        });
        game.crew.Run(1);
        CHECK(Distance(game.Place(game.host), before) < 10);
        CHECK(Distance(game.Place(game.watcher), before) < 10);
    }
}
