// What pictures show, drawn off-screen.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Instances.h"
#include "engine/render/Light.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Painter.h"
#include "engine/render/Picture.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderPass.h"
#include "engine/render/Screen.h"
#include "engine/render/Shader.h"
#include "engine/render/Sharpness.h"
#include "engine/render/Testing.h"
#include "engine/render/Texture.h"

#include <doctest/doctest.h>
#include <epoxy/gl.h>

#include <chrono>
#include <thread>
#include <tuple>

namespace {

// Yellow wherever the mask is set, as outlines need.
const Shader s_tint("Test tint", R"glsl(
uniform sampler2D _Mask;
void Describe(inout Surface s) {
    s.emission = vec3(1, 1, 0);
    s.alpha = texture(_Mask, s.uv.xy).r;
}
)glsl",
                    {.blend = Blend::Transparent, .isLit = false});
}

TEST_CASE("things are seen where they are, and near ones hide far ones") {
    Studio studio;
    if (!studio.Open()) return;
    studio.Put(Box, {-2, 0, 6}, Red);
    studio.Put(Box, {2, 1, 6}, Green);
    studio.Put(Box, {4, 2, 12}, Blue); // exactly behind the green one
    MeshRenderer& mirrored = studio.Put(Box, {0, -1.5f, 6}, Blue);
    mirrored.transform.SetLocalScale({-1, 1, 1});
    for (int samples : {1, 4}) {
        Quality::Current().samples = samples;
        Image image = studio.Shoot();
        CHECK(studio.ColorAt(image, {-2, 0, 5.5f}) == "red");
        CHECK(studio.ColorAt(image, {-2.45f, 0.45f, 5.5f}) == "red");
        CHECK(studio.ColorAt(image, {-2.6f, 0, 5.5f}) == "black");
        CHECK(studio.ColorAt(image, {2, 1, 5.5f}) == "green");
        CHECK(studio.ColorAt(image, {0, -1.5f, 5.5f}) == "blue");
    }

    // Pixels start at the bottom left, and anything behind the camera has a negative depth.
    Vector3 pixel = studio.camera.WorldToScreen({2, 1, 6});
    CHECK(pixel.x > 80);
    CHECK(pixel.y > 45);
    CHECK(pixel.z == doctest::Approx(6));
    CHECK(studio.camera.WorldToScreen({0, 0, -2}).z == doctest::Approx(-2));
    Ray ray = studio.camera.ScreenToRay({pixel.x, pixel.y});
    CHECK(Distance(ray.At(Distance(ray.origin, {2, 1, 6})), {2, 1, 6}) < 0.01f);
    CHECK(studio.camera.Sees(Bounds::Around({2, 1, 6}, {1, 1, 1})));
    CHECK(!studio.camera.Sees(Bounds::Around({9, 1, 6}, {1, 1, 1})));
}

TEST_CASE("lamps light what they reach, and shadows are dark") {
    Studio studio;
    if (!studio.Open()) return;
    auto& ambient = GameObject::Create("Ambient").Add<AmbientLight>();
    ambient.level = 0;
    studio.camera.transform.SetPose({0, 4, -6}, Quaternion::Euler(35, 0, 0));
    studio.Put(R"({"box": [20, 0.1, 20], "at": [0, -0.1, 0]})", {}, White);
    studio.Put(R"({"box": [1, 1, 1]})", {0, 1, 0}, White);
    Light& lamp = GameObject::Create("Lamp").Add<Light>();
    lamp.shadows = true;
    lamp.intensity = 60;
    lamp.range = 30;

    for (Light::Kind kind : {Light::Spot, Light::Point, Light::Directional}) {
        CAPTURE(int(kind));
        lamp.kind = kind;
        lamp.angle = 120;
        lamp.transform.SetPose({0, 5, 0}, Quaternion::Euler(90, 0, 0));
        if (kind == Light::Directional) lamp.intensity = 2;
        Image image = studio.Shoot();
        CHECK(studio.ColorAt(image, {0, 0, -0.4f}) == "black"); // below the box
        CHECK(studio.ColorAt(image, {2, 0, 0}) == "white");
        CHECK(studio.ColorAt(image, {-2, 0, -1}) == "white");
        Quality::Current().shadowDistance = 0; // players can switch shadows off
        CHECK(studio.ColorAt(studio.Shoot(), {0, 0, -0.4f}) == "white");
        Quality::Current().shadowDistance = 40;
        if (kind != Light::Spot) continue;
        lamp.angle = 20;
        CHECK(studio.ColorAt(studio.Shoot(), {2, 0, 0}) == "black");
    }
    // When the box moves away, the floor is lit again.
    GameObject::FindAll<MeshRenderer>()[1]->transform.SetPosition({0, 1, 5});
    CHECK(studio.ColorAt(studio.Shoot(), {0, 0, -0.4f}) == "white");
    lamp.SetEnabled(false);
    CHECK(studio.ColorAt(studio.Shoot(), {2, 0, 0}) == "black");
}

TEST_CASE("unmoving things keep their shadows while others pass") {
    Studio studio;
    if (!studio.Open()) return;
    GameObject::Create("Ambient").Add<AmbientLight>().level = 0;
    studio.camera.transform.SetPose({0, 4, -6}, Quaternion::Euler(35, 0, 0));
    studio.Put(R"({"box": [20, 0.1, 20], "at": [0, -0.1, 0]})", {}, White);
    MeshRenderer& statue = studio.Put(R"({"box": [1, 1, 1]})", {-2, 1, 0}, White);
    MeshRenderer& walker = studio.Put(R"({"box": [1, 1, 1]})", {0, 1, 0}, White);
    Light& lamp = GameObject::Create("Lamp").Add<Light>();
    lamp.shadows = true;
    lamp.kind = Light::Directional;
    lamp.intensity = 2;
    lamp.transform.SetPose({0, 5, 0}, Quaternion::Euler(90, 0, 0));
    auto shadows = [&] {
        Image image = studio.Shoot();
        std::string told;
        for (float x : {-2, 0, 2}) told += studio.ColorAt(image, {x, 0, -0.4f}) + " ";
        return told;
    };
    auto wait = [&] {
        for (int i = 0; i < 40; ++i) studio.peer.Frame(0.02);
    };
    CHECK(shadows() == "black black white ");
    wait();
    CHECK(shadows() == "black black white ");
    walker.transform.SetPosition({2, 1, 0});
    CHECK(shadows() == "black white black ");
    wait();
    CHECK(shadows() == "black white black ");
    statue.transform.SetPosition({0, 1, 0});
    CHECK(shadows() == "white black black ");
    Destroy(walker.gameObject);
    studio.peer.Frame(0.02);
    CHECK(shadows() == "white black white ");
}

TEST_CASE("nobody can see that covered things are left out") {
    Studio studio;
    if (!studio.Open()) return;
    studio.Put(R"({"box": [6, 6, 0.2], "at": [0, -3, 0]})", {0, 0, 5}, White); // a wall
    for (int i = 0; i < 40; ++i)
        studio.Put(Box, {float(i % 8) * 1.5f - 5, float(i % 5) - 2, 7 + float(i % 3)}, i % 2 ? Red : Green);
    MeshRenderer& visitor = studio.Put(Box, {0, 0, 7}, Blue);
    for (int i = 0; i < 60; ++i) {
        CAPTURE(i);
        studio.peer.Frame(0.02);
        // Looking round the wall's edge, and a sudden look from behind.
        studio.camera.transform.SetPose({float(i) * 0.1f, 0, i == 50 ? 14.0f : 0.0f},
                                        Quaternion::Euler(0, i == 50 ? 180.0f : 0.0f, 0));
        if (i == 20) visitor.transform.SetPosition({1, 0, 3}); // steps in front of the wall
        studio.camera.target = nullptr;                        // as on the screen
        Image seen = studio.Shoot();
        studio.camera.target = studio.film; // other cameras' pictures contain everything
        REQUIRE(seen.pixels == studio.Shoot().pixels);
    }
}

TEST_CASE("a closer level of material values wins") {
    Studio studio;
    if (!studio.Open()) return;
    MeshRenderer& box = studio.Put(Box, {0, 0, 4}, R"({"shader": "Lit", "_BaseColor": "#000000"})");
    MeshRenderer& other = studio.Put(Box, {2, 0, 4}, Green);
    other.materials = box.materials; // one asset
    auto colors = [&] {
        Image image = studio.Shoot();
        return studio.ColorAt(image, {0, 0, 3.5f}) + " " + studio.ColorAt(image, {2, 0, 3.5f});
    };
    CHECK(colors() == "black black");
    Material::Global().Set("_EmissionColor", Color(1, 1, 1));
    CHECK(colors() == "white white");
    box.materials[0]->Set("_EmissionColor", Color(1, 0, 0));
    CHECK(colors() == "red red");
    box.OwnMaterial().Set("_EmissionColor", Color(0, 1, 0));
    CHECK(colors() == "green red");
    box.Overrides().Set("_EmissionColor", Color(0, 0, 1));
    other.Overrides().Set("_EmissionStrength", 0.0f);
    CHECK(colors() == "blue black");
    box.Overrides(0).Set("_EmissionColor", Color(1, 1, 0));
    CHECK(colors() == "yellow black");
    box.Overrides(0).Clear();
    other.Overrides().Clear();
    CHECK(colors() == "blue red");

    // A value that is set nowhere reads as the shader's default, even without a device.
    CHECK(Material("Lit").GetFloat("_Roughness") == doctest::Approx(0.6));
    CHECK(Material("Lit").Has("_EmissionStrength"));
    CHECK(!Material("Lit").Has("_Nonsense"));
}

TEST_CASE("row 0 of a texture is its bottom, in drawing, reading back and PNG files") {
    Studio studio;
    if (!studio.Open()) return;
    Image flag(1, 2);
    flag.pixels = {255, 0, 0, 255, 0, 0, 255, 255}; // red below blue
    CHECK(DecodePng(flag, EncodePng(flag).data(), EncodePng(flag).size()));
    auto texture = std::make_shared<Texture>(flag);
    texture->isSmooth = false;
    auto wall = std::make_shared<Mesh>();
    wall->positions = {{-1, -1, 0}, {-1, 1, 0}, {1, 1, 0}, {1, -1, 0}};
    wall->uv[0] = {{0, 0, 0, 0}, {0, 1, 0, 0}, {1, 1, 0, 0}, {1, 0, 0, 0}};
    wall->indices = {0, 1, 2, 0, 2, 3}; // faces the camera
    wall->Changed();
    MeshRenderer& renderer = studio.Put(Box, {0, 0, 3}, White);
    renderer.mesh = wall;
    renderer.Overrides().Set("_BaseMap", texture);
    GameObject::Create("Sun").Add<Light>().kind = Light::Directional;

    Image image = studio.Shoot();
    CHECK(studio.ColorAt(image, {0, -0.5f, 3}) == "red");
    CHECK(studio.ColorAt(image, {0, 0.5f, 3}) == "blue");
    CHECK(image.At(80, 30)[0] > 127); // row 30 of 90 is below the middle

    std::swap(texture->image.pixels[0], texture->image.pixels[2]);
    texture->Changed();
    CHECK(studio.ColorAt(studio.Shoot(), {0, -0.5f, 3}) == "blue");
}

TEST_CASE("the game adds passes, instances and drawings of its own") {
    Studio studio;
    if (!studio.Open()) return;
    MeshRenderer& aimedAt = studio.Put(Box, {0, 0, 4}, Blue);
    studio.Put(Box, {-2, 0, 4}, Blue);
    MeshRenderer& hidden = studio.Put(Box, {2, 0, 4}, Blue);
    hidden.forcedOff = true;
    auto colors = [&] {
        Image image = studio.Shoot();
        return studio.ColorAt(image, {-2, 0, 3.5f}) + " " + studio.ColorAt(image, {0, 0, 3.5f}) + " " +
               studio.ColorAt(image, {2, 0, 3.5f});
    };

    // A pass draws one thing into a texture of its own, and from there on top of the picture.
    RenderPasses::Add("Hint", &aimedAt, [&](const Camera& camera, Painter& picture) {
        auto mask = std::make_shared<RenderTexture>(picture.Width(), picture.Height(), RenderTexture::Mask8);
        Material white("Unlit");
        {
            Painter painter(*mask);
            painter.Clear();
            painter.LookThrough(camera);
            painter.Draw(aimedAt, &white);
        }
        Material tint("Test tint");
        tint.Set("_Mask", std::shared_ptr<Texture>(mask));
        picture.Fill(tint);
    });
    CHECK(colors() == "blue yellow black");
    RenderPasses::Switch("Hint", false);
    CHECK(colors() == "blue blue black");

    Instances instances{.mesh = aimedAt.mesh, .material = std::make_shared<Material>("Unlit")};
    for (float x : {-2.0f, 2.0f}) instances.poses.push_back(Matrix4::Pose({x, 0, 3.9f}, {}));
    instances.bounds = Bounds::Around({0, 0, 4}, {5, 1, 1});
    DrawInstances(instances);
    CHECK(colors() == "white blue white");
    studio.peer.Frame(0.02); // they last for one frame
    CHECK(colors() == "blue blue black");

    // The frame as a file of twice the size.
    Screen::SetSize(40, 30);
    CHECK(Screen::SaveNextFrame("/tmp/engine_render_tests.png", 2));
    studio.camera.target = nullptr;
    studio.camera.SetEnabled(true);
    studio.peer.Frame(0.02);
    Image saved;
    CHECK(LoadPng(saved, "/tmp/engine_render_tests.png"));
    CHECK(saved.width == 80);
    CHECK(saved.At(40, 30)[2] == 255);
    std::remove("/tmp/engine_render_tests.png");

    // In pixels, from the bottom left.
    Painter painter(*studio.film);
    painter.Clip(Rect{0, 0, 40, 90});
    painter.Draw(aimedAt.mesh, Matrix4::Pose({30, 20, 0}, {}, {40, 10, 1}), Material("Unlit"));
    painter.Clip({});
    Image image = studio.film->Read();
    CHECK(image.At(11, 16)[0] == 255);
    CHECK(image.At(11, 26)[0] < 100);
    CHECK(image.At(41, 16)[0] < 100);
}

TEST_CASE("what a camera sees is known, with or without a device") {
    Studio studio;
    MeshRenderer& ahead = studio.Put(Box, {0, 0, 5}, White);
    MeshRenderer& behind = studio.Put(Box, {0, 0, -5}, White);
    MeshRenderer& onLayer = studio.Put(Box, {1, 0, 5}, White);
    onLayer.renderingLayers = 2;
    studio.camera.renderingLayers = 1;
    studio.camera.SetEnabled(true);
    studio.camera.gameObject.tag = "MainCamera";
    CHECK(Camera::Main() == &studio.camera);
    int notices = 0;
    Screen::BeforeDrawing().Add(&ahead, [&] { ++notices; });
    studio.peer.Frame(0.02);
    CHECK(notices == 1);
    CHECK(ahead.WasVisible());
    CHECK(!behind.WasVisible());
    CHECK(!onLayer.WasVisible());
    ahead.forcedOff = true;
    behind.transform.SetPosition({0, 1, 5});
    studio.peer.Frame(0.02);
    studio.peer.Frame(0.02);
    CHECK(!ahead.WasVisible());
    CHECK(behind.WasVisible());
}

TEST_CASE("a screen that nobody sees isn't drawn, but what it would show is known") {
    Studio studio;
    if (!studio.Open()) return;
    MeshRenderer& box = studio.Put(Box, {0, 0, 5}, Red);
    studio.camera.SetEnabled(true);
    studio.camera.target = nullptr;
    Screen::SetSize(160, 90);
    for (bool hidden : {true, false}) {
        if (hidden) Screen::Hide();
        studio.peer.Frame(0.02);
        CHECK(studio.ColorAt(Screen::Picture()->Read(), {0, 0, 4.5f}) ==
              std::string(hidden ? "black" : "red"));
        CHECK(box.WasVisible());
    }
}

TEST_CASE("sharpness adapts to the time there is, and then stays the same") {
    struct {
        double fixed, pixels; // seconds per picture: a part that sharpness can't change, and all pixels' part
        float least, most;
    } rooms[] = {{0.002, 0.005, 1, 1},
                 {0.005, 0.04, 0.6f, 0.76f},
                 {0, 0, 1, 1}, // a fast card has only waited for the processor
                 {0.01, 0.5, 0.12f, 0.19f}};
    Sharpness control;
    float share = 0.6f;
    for (const auto& room : rooms) {
        float before = 0;
        for (int picture = 0; picture < 300; ++picture) {
            if (picture == 150) before = share;
            double hitch = picture % 5 == 0 ? 0.2 : 0;
            share = control.After(share, room.fixed + room.pixels * share * share + hitch, 0.025);
        }
        CHECK(share == before);
        CHECK((share >= room.least && share <= room.most));
    }
}

TEST_CASE("a card that only waits for the processor draws as sharp as it can, and a slow one doesn't") {
    Studio studio;
    if (!studio.Open()) return;
    using Clock = std::chrono::steady_clock;
    static Clock::time_point began;
    static std::chrono::nanoseconds cardTime, longer; // the second: than the processor gives orders
    auto& device = const_cast<Graphics::Device&>(Graphics::GetDevice());
    auto real =
        std::tuple(device.isSoftware, glBeginQuery, glEndQuery, glGetQueryObjectuiv, glGetQueryObjectui64v);
    device.isSoftware = false;
    glBeginQuery = [](GLenum, GLuint) { began = Clock::now(); };
    glEndQuery = [](GLenum) { cardTime = Clock::now() - began + longer; };
    glGetQueryObjectuiv = [](GLuint, GLenum, GLuint* isKnown) { *isKnown = true; };
    glGetQueryObjectui64v = [](GLuint, GLenum, GLuint64* time) { *time = GLuint64(cardTime.count()); };
    Screen::BeforeDrawing().AddStatic(&studio,
                                      [] { std::this_thread::sleep_for(std::chrono::milliseconds(30)); });

    Quality::Current().pictureTime = 0.025;
    auto next = [&](float sharpness, int milliseconds) {
        Quality::Current().sharpness = sharpness;
        longer = std::chrono::milliseconds(milliseconds);
        for (size_t i = 0; i <= Sharpness::PicturesToLookAt; ++i) studio.peer.Frame(0.02);
        return Quality::Current().sharpness;
    };
    CHECK(next(1, 0) == 1);
    CHECK(next(1, 15) < 1);
    CHECK(next(0.5f, 2) > 0.5f); // after something that was too much for the card
    std::tie(device.isSoftware, glBeginQuery, glEndQuery, glGetQueryObjectuiv, glGetQueryObjectui64v) = real;
}

TEST_CASE("a peer without a device borrows one for a single picture") {
    Studio studio;
    if (!studio.Open()) return;
    Graphics::Close();
    studio.Put(Box, {0, 0, 5}, Red);
    const auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
    Image picture = RenderPicture(eye, 160, 90);
    CHECK(studio.ColorAt(picture, {0, 0, 4.5f}) == "red");
    CHECK(!Graphics::IsOpen());
}

TEST_CASE("a stretched picture shows the same scene") {
    Studio studio;
    if (!studio.Open()) return;
    studio.Put(Box, {1, 0, 5}, Red);
    studio.camera.SetEnabled(true);
    studio.camera.target = nullptr;
    Screen::SetSize(160, 90);
    for (float sharpness : {1.0f, 0.6f, 0.37f}) {
        Quality::Current().sharpness = sharpness;
        studio.peer.Frame(0.02);
        Image picture = Screen::Picture()->Read();
        CHECK(studio.ColorAt(picture, {1, 0, 4.5f}) == "red");
        CHECK(studio.ColorAt(picture, {-1, 0, 4.5f}) == "black");
    }
}

TEST_CASE("peers on different threads share meshes, textures and the device") {
    Studio loader;
    std::shared_ptr<Mesh> mesh = loader.Put(Box, {}, White).mesh;
    std::vector<std::thread> threads;
    std::vector<std::string> seen(3);
    for (std::string& colors : seen)
        threads.emplace_back([&] {
            Studio studio;
            if (!studio.Open()) return;
            for (int i = 0; i < 10; ++i) {
                MeshRenderer& box = studio.Put(Box, {0, 0, 4}, i % 2 ? Red : Green);
                box.mesh = mesh;
                colors += studio.ColorAt(studio.Shoot(), {0, 0, 3.5f}) + " ";
                DestroyNow(box.gameObject);
            }
        });
    for (std::thread& thread : threads) thread.join();
    CHECK(seen[0] == seen[1]);
    CHECK(seen[0] == seen[2]);
    if (!seen[0].empty()) CHECK(seen[0].starts_with("green red green red "));
}

TEST_CASE("read-backs answer in order with what was there, and never after their owner's end") {
    Studio studio;
    std::string heard;
    auto ask = [&](const Component& owner, const char* name) {
        studio.film->ReadLater(&owner, [&heard, name](const Image& image) {
            heard += std::string(name) + (image.IsEmpty()             ? " nothing, "
                                          : image.At(80, 45)[0] > 127 ? " red, "
                                                                      : " black, ");
        });
    };
    studio.film = std::make_shared<RenderTexture>(160, 90);
    CHECK(!studio.camera.Render(*studio.film));
    ask(studio.camera, "refused");
    CHECK(heard == "refused nothing, "); // inside the call
    heard.clear();

    if (!studio.Open()) return;
    MeshRenderer& box = studio.Put(Box, {0, 0, 3}, Red);
    studio.Shoot();
    ask(studio.camera, "first");
    ask(box, "second");
    Destroy(box.gameObject);
    studio.peer.Frame(0.02);
    studio.Shoot();
    CHECK(heard == "first red, ");
    ask(studio.camera, "third");
    studio.peer.Frame(0.02);
    CHECK(heard == "first red, third black, ");
}
