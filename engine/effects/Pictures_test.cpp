// What effects look like, drawn off-screen.
#include "engine/effects/Decal.h"
#include "engine/effects/FogVolume.h"
#include "engine/effects/Outline.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/render/Light.h"
#include "engine/render/Painter.h"
#include "engine/render/PostVolume.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderPass.h"
#include "engine/render/SceneFog.h"
#include "engine/render/Testing.h"

namespace {
std::shared_ptr<Material> Read(const char* material) {
    return LoadAsset(Json::Parse(material), static_cast<const Material*>(nullptr));
}
}

TEST_CASE("particles are seen where they fly, in their colours, and hidden by things in front of them") {
    Studio studio;
    if (!studio.Open()) return;
    auto& system = GameObject::Create("Effect").Add<ParticleSystem>();
    system.Stop();
    system.material = Read(R"({"shader": "Spark"})");
    system.particles = {{.position = {-1, 0, 4}, .color = {1, 0, 0}, .lifetime = 9},
                        {.position = {0, 0, 4}, .color = {0, 1, 0}, .lifetime = 9},
                        {.position = {1, 0, 4}, .color = {0, 1, 0, 0}, .lifetime = 9},
                        {.position = {2, 0, 4}, .color = {1, 0, 0}, .lifetime = 9}};
    studio.Put(Box, {2, 0, 3}, Blue);
    auto colors = [&] {
        studio.peer.Frame(0.001);
        Image image = studio.Shoot();
        std::string all;
        for (float x : {-1.0f, 0.0f, 1.0f, 2.0f}) all += studio.ColorAt(image, {x, 0, 4}) + " ";
        return all;
    };
    CHECK(colors() == "red green black blue ");
    // Pieces of a mesh that move with their object.
    system.mesh = studio.Put(Box, {0, 0, -9}, White).mesh;
    system.material = Read(R"({"shader": "Unlit"})");
    system.inWorld = false;
    system.transform.SetPosition({-1, 0, 0});
    CHECK(colors() == "green green red blue "); // solid ones are never transparent
}

TEST_CASE("a decal marks what is in its box, and fades") {
    Studio studio;
    if (!studio.Open()) return;
    studio.Put(R"({"box": [20, 20, 1], "at": [0, -10, 0]})", {0, 0, 5.5f}, Red);
    studio.Put(Box, {1, 0, 3}, Red);
    auto& decal = GameObject::Create("Decal").Add<Decal>();
    decal.materials = {Read(R"({"shader": "Decal", "_BaseColor": "#000000", "_Cracks": 0})")};
    auto texture = std::make_shared<Texture>(Image(1, 1));
    texture->image.pixels = {255, 255, 255, 255};
    decal.materials[0]->Set("_BaseMap", std::shared_ptr<Texture>(texture));
    decal.transform.SetPosition({0, 0, 5});
    decal.transform.SetLocalScale({3, 1, 1});
    auto colors = [&] {
        Image image = studio.Shoot();
        return studio.ColorAt(image, {0, 0, 5}) + " " + studio.ColorAt(image, {-1.2f, 0.3f, 5}) + " " +
               studio.ColorAt(image, {-1.2f, 0.7f, 5}) + " " + studio.ColorAt(image, {1, 0, 2.5f});
    };
    CHECK(colors() == "black black red red");
    decal.transform.SetRotation(Quaternion::Euler(0, 90, 0)); // along a wall it would smear
    CHECK(colors() == "red red red red");
    decal.transform.SetRotation({});
    decal.fade = 0;
    CHECK(colors() == "red red red red");
}

TEST_CASE("fog hides what is behind it, from outside and within, unless camera or player switch it off") {
    Studio studio;
    if (!studio.Open()) return;
    studio.Put(R"({"box": [20, 20, 1], "at": [0, -10, 0]})", {0, 0, 9}, Red);
    studio.Put(Box, {1, 0, 2}, Red); // in front of it
    auto& fog = GameObject::Create("Fog").Add<FogVolume>();
    fog.density = 20;
    fog.color = {0, 0, 0};
    fog.transform.SetPosition({0, 0, 5});
    fog.transform.SetLocalScale({4, 4, 4});
    auto colors = [&] {
        Image image = studio.Shoot();
        return studio.ColorAt(image, {0, 0, 8.5f}) + " " + studio.ColorAt(image, {1, 0, 1.5f}) + " " +
               studio.ColorAt(image, {-5, 0, 8.5f});
    };
    for (int octaves : {1, 2}) {
        Quality::Current().fog.octaves = octaves;
        CHECK(colors() == "black red red");
    }
    fog.transform.SetPosition({0, 0, 1});
    CHECK(colors().starts_with("black"));
    studio.camera.drawsFog = false;
    CHECK(colors() == "red red red");
    studio.camera.drawsFog = true;
    Quality::Current().fog.isOn = false;
    CHECK(colors() == "red red red");
}

TEST_CASE("far things fade into a scene's fog, and lamps glow in it") {
    Studio studio;
    if (!studio.Open()) return;
    GameObject::Create("Ambient").Add<AmbientLight>().level = 0;
    for (Vector3 place : {Vector3(-1, 0, 2), Vector3(2, 0, 8)})
        studio.Put(Box, place, R"({"shader": "Unlit", "_BaseColor": "#ff0000"})");
    auto& fog = GameObject::Create("Air").Add<SceneFog>();
    fog.density = 0.4f;
    fog.unevenness = 0;
    fog.color = {0, 0, 0};
    auto colors = [&] {
        Image image = studio.Shoot();
        return studio.ColorAt(image, {-1, 0, 1.5f}) + " " + studio.ColorAt(image, {2, 0, 7.5f}) + " " +
               studio.ColorAt(image, {0, 3, 8});
    };
    CHECK(colors() == "red black black");
    fog.color = {1, 1, 1};
    auto& lamp = GameObject::Create("Lamp").Add<Light>();
    lamp.transform.SetPosition({1, 1, 5});
    lamp.color = {0, 1, 0};
    lamp.intensity = 15;
    CHECK(colors() == "red green green");
    studio.camera.drawsFog = false;
    CHECK(colors() == "red red black");
}

TEST_CASE("an outline runs round the visible part of a thing") {
    Studio studio;
    if (!studio.Open()) return;
    MeshRenderer& thing = studio.Put(Box, {0, 0, 4}, Blue);
    studio.Put(Box, {0.6f, 0, 2.5f}, Red); // hides its right half
    RenderPasses::Add("Hover", &thing, [&](const Camera& camera, Painter& picture) {
        Renderer* things[] = {&thing};
        DrawOutline(camera, picture, things, {0, 1, 0}, 3);
    });
    auto colors = [&] {
        Image image = studio.Shoot();
        return studio.ColorAt(image, {-0.45f, 0, 3.5f}) + " " + studio.ColorAt(image, {-0.54f, 0, 3.5f}) +
               " " + studio.ColorAt(image, {-0.8f, 0, 3.5f}) + " " + studio.ColorAt(image, {0.12f, 0, 2});
    };
    CHECK(colors() == "blue green black red"); // none round the thing that hides it
    studio.camera.drawsOutlines = false;
    CHECK(colors() == "blue black black red");

    studio.camera.drawsOutlines = true;
    thing.transform.SetPosition({0, 0, 0.65f});
    thing.transform.SetLocalScale({1, 1, 0.1f});
    studio.Put(R"({"box": [0.1, 0.1, 0.02]})", {0, 0, 0.5f}, White); // like a tool in front of a door
    CHECK(studio.ColorAt(studio.Shoot(), {-0.04f, 0, 0.49f}) == "white");
}

TEST_CASE("post-processing volumes change colours by their weight") {
    Studio studio;
    if (!studio.Open()) return;
    studio.camera.drawsPostProcessing = true;
    studio.Put(Box, {0, 0, 4}, R"({"_BaseColor": "#000000", "_EmissionColor": [3, 0, 0]})");
    auto& volume = GameObject::Create("Volume").Add<PostVolume>();
    auto color = [&] { return studio.ColorAt(studio.Shoot(), {0, 0, 3.5f}); };
    CHECK(color() == "red");
    volume.hue = 120;
    CHECK(color() == "green");
    volume.hue = -120;
    CHECK(color() == "blue");
    volume.weight = 0;
    CHECK(color() == "red");
    volume.weight = 1;
    volume.hue = 0;
    volume.contrast = -1; // a negative
    CHECK(color() == "cyan");
    volume.contrast = 1;
    volume.exposure = -6;
    CHECK(color() == "black");
    volume.exposure = 2;
    volume.saturation = 0;
    CHECK(color() == "white");
}
