// A small scene for testing what pictures show.
#pragma once

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Texture.h"

#include <doctest/doctest.h>

// The camera is at the origin and looks ahead. No warnings or errors can be logged.
struct Studio {
    Peer peer{{.name = "studio"}};
    Peer::Scope scope{peer};
    std::string errors;
    LogListener listener{[this](LogLevel level, std::string_view line) {
        if (level == LogLevel::Error) errors += std::string(line) + "\n";
    }};
    Camera& camera = GameObject::Create("Camera").Add<Camera>();
    std::shared_ptr<RenderTexture> film;

    Studio() {
        camera.SetEnabled(false);
        camera.drawsPostProcessing = false; // so that anything lit with 1 is white
    }
    ~Studio() { CHECK(errors == ""); }

    // False if there is no driver; then there is nothing to test.
    bool Open() {
        try {
            Graphics::Open();
        } catch (const GraphicsError& error) {
            MESSAGE("skipped: " << error.what());
            return false;
        }
        camera.target = film = std::make_shared<RenderTexture>(160, 90);
        return true;
    }

    MeshRenderer& Put(const char* shape, Vector3 position, const char* material) {
        auto& renderer = GameObject::Create("Thing").Add<MeshRenderer>();
        renderer.mesh = LoadAsset(Json::Parse(shape), static_cast<const Mesh*>(nullptr));
        renderer.materials = {LoadAsset(Json::Parse(material), static_cast<const Material*>(nullptr))};
        renderer.transform.SetPosition(position);
        return renderer;
    }

    Image Shoot() {
        CHECK(camera.Render(*film));
        return film->Read();
    }
    // The colour at a point in the world, as text like "red": the bright parts of it.
    std::string ColorAt(const Image& image, Vector3 point) {
        Vector3 pixel = camera.WorldToScreen(point);
        const uint8_t* p = image.At(int(pixel.x), int(pixel.y));
        std::string names[] = {"black", "red", "green", "yellow", "blue", "magenta", "cyan", "white"};
        return names[(p[0] > 127) | (p[1] > 127) << 1 | (p[2] > 127) << 2];
    }
};

// Things that glow in one colour, and things that are lit.
constexpr const char *Red = R"({"_BaseColor": "#000000", "_EmissionColor": [1, 0, 0]})",
                     *Green = R"({"_BaseColor": "#000000", "_EmissionColor": [0, 1, 0]})",
                     *Blue = R"({"_BaseColor": "#000000", "_EmissionColor": [0, 0, 1]})",
                     *White = R"({"_BaseColor": "#ffffff", "_Roughness": 1})";

constexpr const char* Box = R"({"box": [1, 1, 1], "at": [0, -0.5, 0]})";
