// 4x4 matrices that act on column vectors. Stored by columns, as OpenGL reads them.
#pragma once

#include "engine/math/Quaternion.h"

struct Matrix4 {
    Vector4 columns[4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    static Matrix4 Pose(Vector3 position, Quaternion rotation, Vector3 scale = {1, 1, 1});
    // Maps the space between the near and far planes of a camera that looks along +z to OpenGL's cube.
    static Matrix4 Perspective(float verticalDegrees, float aspect, float nearPlane, float farPlane);
    static Matrix4 Orthographic(float left, float right, float bottom, float top, float nearPlane,
                                float farPlane);

    Matrix4 operator*(const Matrix4& b) const;
    Vector4 operator*(Vector4 v) const;
    Vector3 Point(Vector3 p) const;     // with translation, without perspective division
    Vector3 Direction(Vector3 v) const; // without translation
    Matrix4 Inverse() const;
    Matrix4 Transposed() const;
    bool operator==(const Matrix4&) const = default;
};
