// Cutscenes: where the view is, and who controls it.
#include "engine/physics/Testing.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/player/Player.h"
#include "game/player/camera/CinematicCamera.h"
#include "game/player/camera/CinematicSequence.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

namespace {
CinematicCamera& MakeShot(std::vector<Vector3> places) {
    auto& shot = GameObject::Create("Shot").Add<CinematicCamera>();
    for (Vector3 place : places) {
        GameObject& point = GameObject::Create("Waypoint");
        point.transform.SetPosition(place);
        shot.waypoints.push_back({&point, 60 - 10 * float(shot.waypoints.size())});
    }
    return shot;
}
}

TEST_CASE("a shot passes through its waypoints at an even speed, and around its centre") {
    SmallWorld world;
    CinematicCamera& shot = MakeShot({{0, 0, 0}, {1, 0, 0}, {9, 0, 0}});
    shot.speedCurve = Curve::Linear({0, 0}, {1, 1});
    CHECK(shot.Sample(0).position == Vector3(0, 0, 0));
    CHECK(shot.Sample(1).position == Vector3(9, 0, 0));
    CHECK(shot.Sample(1).fieldOfView == doctest::Approx(40));
    float farthest = 0;
    for (float moment = 0; moment < 1; moment += 0.1f)
        farthest = Max(farthest, Distance(shot.Sample(moment).position, shot.Sample(moment + 0.1f).position));
    CHECK(farthest < 1.3f); // 0.9 m each; the spline swings back a little at its start

    shot.loop = true;
    shot.MarkDirty();
    CHECK(Distance(shot.Sample(1).position, {0, 0, 0}) < 0.001f);
    Destroy(*shot.waypoints[1].point);
    CHECK(shot.IsPlayable());
    Destroy(*shot.waypoints[2].point);
    CHECK(!shot.IsPlayable());

    shot.mode = CinematicCamera::Mode::Orbit;
    CHECK(Distance(shot.Sample(0.25f).position, {0, 1.5f, 5}) < 0.001f);
    CHECK(shot.Sample(0.25f).rotation.Forward().z < -0.9f);
}

TEST_CASE("a cutscene takes the view and the keys, and gives them back") {
    PlayerCrew crew;
    PlayingMember& host = crew.Host();
    host.Stand({-30, 0, 5}, {-30, 1.6f, 10});
    crew.Run(1);
    auto* sequence = host.Do([] { return &GameObject::Create("Cutscene").Add<CinematicSequence>(); });
    crew.Run(0.1);
    CHECK(host.Logged("has no shots"));
    int cuts = 0;
    sequence->CutAway.AddStatic(sequence, [&] { ++cuts; });
    auto view = [&] { return host.Body()->GetCamera()->GetViewPose().position; };
    auto darkness = [&] {
        auto* fade = sequence->gameObject.GetInChildren<CanvasGroup>();
        return fade ? fade->alpha : 0;
    };

    struct {
        Vector3 from;
        bool isFar;
    } cases[] = {{{-30, 3, 0}, false}, {{0, 8, -20}, true}};
    for (auto [from, isFar] : cases) {
        host.Do([&] {
            sequence->shots = {&MakeShot({from, from + Vector3(1, 0, 0)})};
            for (auto& waypoint : sequence->shots[0]->waypoints) // not where the body is looking, which turns
                waypoint.point->transform.SetRotation(Quaternion::Euler(0, 70, 0));
        });
        Vector3 own = view();
        cuts = 0;
        host.Do([&] { sequence->Play(); });
        host.Hold(Key::W);
        crew.Run(0.5);
        CHECK(host.Do([] { return CinematicSequence::AnyPlaying(); }));
        CHECK((darkness() > 0.5f) == isFar); // it fades to black, or glides
        CHECK(darkness() < 0.9f);
        CHECK(cuts == !isFar);
        crew.Run(2);
        CHECK(cuts == 1);
        CHECK(darkness() == 0);
        CHECK(Distance(view(), from) < 0.1f);
        crew.Run(10); // the last view stays
        CHECK(Distance(view(), from + Vector3(1, 0, 0)) < 0.001f);
        CHECK(Distance(host.Body()->WorldPosition(), {-30, 0, 5}) < 0.1f);
        host.Release(Key::W);

        host.Do([&] { sequence->Stop(); });
        crew.Run(0.5);
        CHECK(!host.Do([] { return CinematicSequence::AnyPlaying(); }));
        CHECK(Distance(view(), own) < 0.1f);
    }
    host.Hold(Key::W);
    crew.Run(0.5);
    CHECK(Distance(host.Body()->WorldPosition(), {-30, 0, 5}) > 0.5f);
}
