// What the player may trade for speed, at run time. Kept by the peer.
#pragma once

namespace Quality {
struct Settings {
    int samples = 1;           // a pixel: 1, 2, 4 or 8, as far as the device can
    float shadowDistance = 40; // of the sun's shadows, from the camera
};
Settings& Current();
}
