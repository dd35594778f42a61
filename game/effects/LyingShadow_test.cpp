#include "game/effects/LyingShadow.h"

#include "engine/physics/BoxCollider.h"
#include "engine/render/Testing.h"

#include <doctest/doctest.h>

TEST_CASE("a shadow lies along a thing on the floor, and moves with it") {
    Studio studio;
    if (!studio.Open()) return;
    studio.camera.transform.SetPosition({0, 4, 0});
    studio.camera.transform.LookAt({}, Vector3::Forward());
    GameObject& floor = studio.Put(R"({"box": [9, 1, 9]})", {0, -1, 0}, Green).gameObject;
    floor.Add<BoxCollider>().SetBox({0, 0.5f, 0}, {9, 1, 9});
    MeshRenderer& pole = studio.Put(R"({"box": [0.2, 0.2, 2]})", {}, Blue);
    pole.transform.SetRotation(Quaternion::Euler(0, 45, 0));
    pole.gameObject.Add<LyingShadow>();

    auto isDark = [&](Vector3 way) {
        studio.peer.Frame(0.02);
        Image image = studio.Shoot();
        Vector3 pixel = studio.camera.WorldToScreen(way);
        return image.At(int(pixel.x), int(pixel.y))[1] < 235;
    };
    Vector3 along = pole.transform.Forward(), across = pole.transform.Right();
    CHECK(isDark(along * 0.7f + across * 0.13f));
    CHECK(isDark(along * -0.7f + across * -0.13f));
    CHECK_FALSE(isDark(across * 0.4f));
    CHECK_FALSE(isDark(along * 1.3f));
    pole.transform.SetPosition({0, 1, 0}); // somebody lifts it
    CHECK_FALSE(isDark(along * 0.7f + across * 0.2f));
}
