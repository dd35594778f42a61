// The shadows of all lamps in one depth texture: a lamp's picture shows how far its light goes. A picture is
// only drawn again when something in it has changed, so lamps above quiet rooms cost nothing. Things that
// haven't moved for long are kept separately, so that a body moving through a room doesn't cause all of it to
// be drawn again.
//
// The texture has four quarters: one for the sun's picture, around the camera; two with 32 places for spots;
// one with 8 places for point lights, each with six small pictures in two rows. Lamps without a place shine
// through walls.
#pragma once

#include "engine/math/Matrix.h"
#include "engine/render/Gpu.h"
#include "engine/render/RenderWorld.h"

#include <cstdint>
#include <span>
#include <vector>

class Light;
struct Lamp;
struct View;

class ShadowAtlas {
public:
    // In pixels: the texture, and a picture for a spot and for a point light. The shaders get these from
    // here, and compute where a lamp looks in the same way as ShadowAtlas.cpp.
    static constexpr int Size = 4096, SpotSize = 512, FaceSize = 256;
    static constexpr float NearPlane = 0.08f; // for a lamp's view

    // Assigns places to lamps, the first ones first, and draws whatever has changed. If there is a sun, it
    // comes first.
    void Update(std::span<Lamp> lamps, const View& camera, float sunDistance);

    unsigned Texture() const { return _atlas.texture; }
    const Matrix4& SunPose() const { return _sunPose; } // from the world into the texture
    float SunPixelSize() const { return _sunPixelSize; }

private:
    struct Picture {
        uint64_t all = 0, still = 0; // change with what it shows, and with the part of it that doesn't move
    };
    struct Place {
        int x, y; // in pixels
        int32_t light = 0;
        int64_t lastUse = -1;
        Picture pictures[6];
    };
    struct Target {
        GpuName texture, framebuffer;
        void Open(int size);
        void Clear(int x, int y, int size) const;
    };
    void Open();
    Place* FindPlace(std::vector<Place>& places, int32_t light);
    void Draw(const View& view, int x, int y, int size, Picture& picture);
    void DrawSun(const Light& light, const View& camera, float distance);

    Target _atlas;
    Target _still[4];                                  // things that don't move, for each quarter in use
    RenderWorld::Casters _stillCasters, _otherCasters; // for the current picture
    std::vector<Place> _spots, _points;
    Picture _sun;
    Matrix4 _sunPose;
    float _sunPixelSize = 0;
    int64_t _use = 0, _lastFrame = 0;
};
