// What can be seen from one place: a picture's matrices and the space that it shows.
#pragma once

#include "engine/math/Matrix.h"
#include "engine/math/Shapes.h"

struct View {
    Vector3 position, forward;
    Matrix4 toView;     // from the world to x right, y up, z away from the eye
    Matrix4 projection; // from there to OpenGL's cube
    Matrix4 toClip;     // both
    float nearPlane = 0, farPlane = 0;
    Plane sides[6];      // facing inwards
    float pixelSize = 0; // of things a metre away; 0: unknown

    View() = default;
    View(Vector3 position, Quaternion rotation, const Matrix4& projection, float nearPlane, float farPlane);

    bool Sees(const Bounds& box) const {
        Vector3 center = box.Center(), half = box.Extents();
        for (const Plane& side : sides) {
            Vector3 n = side.normal;
            if (side.Height(center) + std::abs(n.x) * half.x + std::abs(n.y) * half.y +
                    std::abs(n.z) * half.z <
                0)
                return false;
        }
        return true;
    }
    // Too small to be visible in the picture.
    bool IsTiny(const Bounds& box) const {
        return box.Extents().Length() < pixelSize * Distance(box.Center(), position);
    }
};
