#include "game/player/camera/PlayerCamera.h"

#include "engine/physics/Testing.h"
#include "engine/render/Camera.h"
#include "game/settings/PlayerOptions.h"

#include <doctest/doctest.h>

namespace {

struct Eyes : SmallWorld {
    PlayerCamera& rig = GameObject::Create("Rig").Add<PlayerCamera>();
    Camera& camera = GameObject::Create("Camera", &rig.transform).Add<Camera>();
    Transform& head = GameObject::Create("Head").transform;

    Eyes() {
        rig.Init(head, &head, &head);
        PlayerOptions::Current().LookSmoothingEnabled = false;
    }
    // Looks this many degrees to the right and up, frame by frame.
    void Turn(float right, float up, int frames = 100) {
        for (int i = 0; i < frames; ++i) {
            Run(0.02);
            rig.UpdateRotation(Vector2(right, up) * (10 / float(frames)), false);
        }
    }
    float Yaw() const { return DeltaAngle(0, rig.transform.EulerAngles().y); }
    float Pitch() const { return DeltaAngle(0, rig.transform.EulerAngles().x); }
};
}

TEST_CASE("the view turns as far as its limits, slowing down near them, and freely back") {
    Eyes view;
    view.Turn(30, 10);
    CHECK(view.Yaw() == doctest::Approx(30));
    CHECK(view.Pitch() == doctest::Approx(-10));
    view.Turn(0, 300);
    CHECK(view.Pitch() < -80);
    CHECK(view.Pitch() >= -89);

    view.Turn(0, -90);
    view.rig.SetWallConstraint({0, 0, -1}, 90); // a ladder ahead
    view.Turn(300, 0, 300);
    CHECK(view.Yaw() > 80);
    CHECK(view.Yaw() < 90.1f);
    view.Turn(-60, 0);
    CHECK(view.Yaw() < 31);
    view.rig.SetWallConstraint({}, 0);
    view.Turn(-200, 0);
    CHECK(view.Yaw() == doctest::Approx(-170).epsilon(0.01));
}

TEST_CASE("a station draws the view to what it is showing") {
    Eyes view;
    view.rig.SetStationConstraint({1, 0, 0}, 20, 0.5f);
    view.Turn(0, 0, 150);
    CHECK(view.Yaw() == doctest::Approx(90).epsilon(0.01));
    view.Turn(20, 0);
    CHECK(view.Yaw() == doctest::Approx(100).epsilon(0.01));
    view.Turn(200, 0);
    CHECK(view.Yaw() <= 110.1f);
    view.rig.ClearStationConstraint();
    view.Turn(10, 0);
    CHECK(view.Yaw() > 115);
}

TEST_CASE("walls push the eyes back, loose things don't") {
    Eyes view;
    Collider& wall = view.Box({0, 1.6f, 0.6f}, {4, 4, 1}); // 10 cm ahead
    Vector3 eyes(0, 1.6f, 0.15f), axis(0, 1.5f, -0.1f);
    auto place = [&] {
        view.rig.UpdatePosition(eyes, {}, {});
        view.rig.ResolveCollision(axis, ~0u, view.head);
        return view.rig.transform.Position();
    };
    view.Run(0.1);
    CHECK(place().z < 0.05f);
    Rigidbody& body = view.Free(wall);
    body.useGravity = false;
    view.Run(0.1);
    CHECK(place() == eyes);
    body.SetKinematic(true);
    CHECK(place().z < 0.05f);
}

TEST_CASE("the lens keeps the chosen width on a wide screen") {
    CHECK(PlayerCamera::VerticalFov(90) == doctest::Approx(58.7).epsilon(0.001));
    CHECK(PlayerCamera::VerticalFov(150) == doctest::Approx(129.1).epsilon(0.001));
    Eyes view;
    PlayerOptions::Current().HorizontalFov = 90;
    view.Turn(0, 0, 1);
    CHECK(view.camera.fieldOfView == doctest::Approx(58.7).epsilon(0.001));
    view.rig.UseDefaultLens = true;
    view.rig.SetFovMultiplier(0.5f);
    view.Turn(0, 0, 200);
    CHECK(view.camera.fieldOfView == doctest::Approx(88.50716 / 2).epsilon(0.001));

    view.rig.BeginOverride();
    view.camera.transform.SetLocalPose({0, 0, 1}, Quaternion::Euler(0, 90, 0));
    view.rig.EndOverride();
    view.rig.BeginOverride(); // the camera itself takes the pose
    view.rig.SetOverridePose({5, 5, 5}, Quaternion::Euler(10, 20, 0), 33);
    CHECK(Distance(view.camera.transform.Position(), {5, 5, 5}) < 0.001f);
    CHECK(Angle(view.camera.transform.Rotation(), Quaternion::Euler(10, 20, 0)) < 0.1f);
    CHECK(view.rig.GetViewPose().fieldOfView == 33);
}
