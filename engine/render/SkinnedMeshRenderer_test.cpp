// A flag on a pole of two bones.
#include "engine/render/SkinnedMeshRenderer.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"

#include <doctest/doctest.h>

namespace {

struct Yard {
    Peer peer{{}};
    Peer::Scope scope{peer};
    GameObject& object = GameObject::Create("Flag");
    GameObject& foot = GameObject::Create("Foot", &object.transform);
    GameObject& top = GameObject::Create("Top", &foot.transform);
    SkinnedMeshRenderer& flag = object.Add<SkinnedMeshRenderer>();

    Yard() {
        top.transform.SetLocalPosition({0, 1, 0});
        flag.mesh = LoadAsset(Json::Parse(R"({
            "skeleton": [{"bone": "Foot", "at": [0, 0, 0]}, {"bone": "Top", "of": "Foot", "at": [0, 1, 0]}],
            "shapes": {"Wide": {"Top": {"scale": [3, 1, 1]}}}, "group": [
                {"box": [0.1, 1, 0.1], "bones": "Foot"},
                {"box": [0.4, 0.4, 0.02], "at": [0, 1.5, 0], "bones": "Top"}]})"),
                              static_cast<const Mesh*>(nullptr));
        flag.materials = {LoadAsset(Json::Parse(R"({"_BaseColor": "#000000", "_EmissionColor": [1, 1, 1]})"),
                                    static_cast<const Material*>(nullptr))};
    }
};
}

TEST_CASE("a mesh bends with its bones and takes its shapes, in rays, boxes and pictures alike") {
    Yard yard;
    yard.object.transform.SetPosition({0, 0, 5});
    yard.top.transform.SetLocalRotation(Quaternion::Euler(0, 0, -90)); // the flag points to the right
    CHECK(yard.flag.Bones() == std::vector<Transform*>{&yard.foot.transform, &yard.top.transform});

    auto hits = [&](float x, float y) {
        SkinnedMeshRenderer::Hit hit;
        if (!yard.flag.Raycast({x, y, 0}, {0, 0, 2}, hit)) return false;
        CHECK(hit.point.z == doctest::Approx(hit.distance));
        CHECK(hit.normal.z == doctest::Approx(-1));
        CHECK(hit.bone == (x < 0.2f ? &yard.foot.transform : &yard.top.transform));
        return true;
    };
    struct {
        float x, y;
        bool now, wide;
    } places[] = {{0, 0.5f, true, true},     {0.7f, 1, true, true},     {0, 1.7f, false, false},
                  {0.7f, 1.4f, false, true}, {0.7f, 0.6f, false, true}, {1.2f, 1, false, false}};
    for (auto& place : places) CHECK(hits(place.x, place.y) == place.now);
    CHECK(yard.flag.WorldBounds().Contains({0.9f, 1, 5}));

    CHECK(yard.flag.FindShape("wide") == -1);
    yard.flag.SetShape(yard.flag.FindShape("Wide"), 100);
    yard.flag.SetShape(7, 100); // a shape it doesn't have
    for (auto& place : places) CHECK(hits(place.x, place.y) == place.wide);

    try {
        Graphics::Open();
    } catch (const GraphicsError& error) {
        MESSAGE("no pictures: " << error.what());
        return;
    }
    auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
    eye.transform.SetPosition({0, 1, 0});
    Image picture = RenderPicture(eye, 200, 200);
    for (auto& place : places) {
        INFO(place.x << " " << place.y);
        float scale = 100 / Tan(30 * DegToRad) / 5;
        const uint8_t* pixel = picture.At(int(100 + place.x * scale), int(100 + (place.y - 1) * scale));
        CHECK((pixel[0] > 100) == place.wide);
    }
}
