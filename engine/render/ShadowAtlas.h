// The shadows of all lamps in one depth texture: a lamp's picture shows how far its light goes. A picture is
// drawn again only when something that it shows has changed, so lamps above still rooms cost nothing.
//
// The texture has four quarters: one picture of the sun's, around the camera; 32 places for spots in two
// quarters; 8 for point lights, each with six small pictures in two rows. Lamps that find no place shine
// through walls.
#pragma once

#include "engine/math/Matrix.h"
#include "engine/render/Gpu.h"

#include <cstdint>
#include <span>
#include <vector>

class Light;
struct Lamp;
struct View;

class ShadowAtlas {
public:
    // Gives lamps their places, the first ones first, and draws what changed. The sun stands first if at all.
    void Update(std::span<Lamp> lamps, const View& camera, float sunDistance);

    unsigned Texture() const { return _texture; }
    const Matrix4& SunPose() const { return _sunPose; } // from the world into the texture
    float SunPixelSize() const { return _sunPixelSize; }

private:
    struct Place {
        int x, y; // in pixels
        int32_t light = 0;
        int64_t lastUse = -1;
        uint64_t changes[6] = {}; // of what each picture shows
    };
    void Open();
    Place* FindPlace(std::vector<Place>& places, int32_t light);
    void Draw(const View& view, int x, int y, int size, uint64_t& change);
    void DrawSun(const Light& light, const View& camera, float distance);

    GpuName _texture, _framebuffer;
    std::vector<Place> _spots, _points;
    uint64_t _sunChange = 0;
    Matrix4 _sunPose;
    float _sunPixelSize = 0;
    int64_t _use = 0;
};
