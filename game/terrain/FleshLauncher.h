// Throws what was dug out of its hole as loose pieces. On the server.
#pragma once

#include "engine/math/Vector.h"

#include <functional>

class EggFleshPickup;

struct FleshLauncher {
    const EggFleshPickup* original; // null: nothing comes out
    float speed;
    // Bends a piece's initial direction toward the way out. `open` leads into the open there.
    std::function<Vector3(Vector3 outward, Vector3 place, Vector3 open)> aim;

    // That many equal pieces, up to `spread` apart on a dug face
    void FromFace(Vector3 point, Vector3 normal, float spread, float volume, int count, int dugLayer) const;
    // One piece, somewhere in the blast
    void FromBlast(Vector3 centre, float radius, float volume, int dugLayer) const;

    // The volume of a piece worth that many units; unlimited for 0
    static float VolumeOfUnits(int units);
    static int CountFor(float volume, float largest); // equal pieces

private:
    void Launch(Vector3 place, Vector3 direction, float volume, int dugLayer) const;
};
