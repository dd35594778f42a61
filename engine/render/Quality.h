// What the player can trade for speed, at run time. Kept by the peer.
#pragma once

#include <cstdint>

// The rendering layer of fog, which cameras see unless their `drawsFog` is off.
constexpr uint32_t FogLayer = 1u << 31;

namespace Quality {
struct FogGrid {
    bool isOn = true;
    // The size of its cells on the screen, and how many there are in depth.
    int pixelSize = 12, slices = 96;
    int octaves = 2;    // of its noise
    float distance = 0; // up to which it is drawn; 0: as the scene specifies
};
struct Settings {
    int samples = 1;           // per pixel: 1, 2, 4 or 8, as far as the device supports it
    float shadowDistance = 40; // of the sun's shadows, from the camera; 0: no shadows at all
    FogGrid fog;
    float sharpness = 1;    // the screen's cameras draw this share of its pixels each way, then stretch them
    double pictureTime = 0; // the seconds a picture can take, to which sharpness adapts; 0: it stays as it is
};
Settings& Current();
}
