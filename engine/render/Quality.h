// What the player may trade for speed, at run time. Kept by the peer.
#pragma once

#include <cstdint>

enum class Fog : uint8_t { Off, Simple, Full };

// The rendering layer of fog, which cameras see unless their `drawsFog` is off.
constexpr uint32_t FogLayer = 1u << 31;

namespace Quality {
struct Settings {
    int samples = 1;           // a pixel: 1, 2, 4 or 8, as far as the device can
    float shadowDistance = 40; // of the sun's shadows, from the camera
    Fog fog = Fog::Full;
};
Settings& Current();
}
