// The shadows of all lamps in one depth texture: a lamp's picture shows how far its light goes. A picture is
// drawn again only when something that it shows has changed, so lamps above still rooms cost nothing.
//
// A spot has one picture, a point light six, the sun one large one around the camera.
#pragma once

#include "engine/math/Matrix.h"
#include "engine/render/Gpu.h"

#include <cstdint>
#include <vector>

class Light;
struct View;

class ShadowAtlas {
public:
    static constexpr int Size = 4096, Tile = 512;

    // As shaders read it.
    struct Picture {
        Matrix4 pose;
        Vector4 area;
    };
    static constexpr size_t MostPictures = 64;

    struct Lamp {
        const Light* light;
        int firstPicture = -1, pictureCount = 0;
        float pixelSize = 0; // in the world, at one metre; for the sun everywhere
    };

    // Gives each lamp its pictures, the first ones first, as long as there is room.
    void Update(std::vector<Lamp>& lamps, const View& camera, float shadowDistance);

    const std::vector<Picture>& Pictures() const { return _pictures; }
    unsigned Texture() const { return _texture; }

private:
    struct Place {
        int32_t light = 0;
        int face = 0;
        int64_t lastUse = -1;
        uint64_t change = 0; // of what it shows
    };
    Place* FindPlace(int32_t light, int face);
    void AddPicture(Place& place, const View& view, int x, int y, int size);

    GpuName _texture, _framebuffer;
    std::vector<Place> _places;
    std::vector<Picture> _pictures;
    int64_t _use = 0;
};
