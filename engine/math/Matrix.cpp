/*
 * Builds placement and projection matrices, and multiplies, inverts and transposes them. It all
 * rests on the storage by columns: a product with a vector adds up the columns weighted by its
 * components, and a product of matrices does so for each column of the right one.
 */
#include "engine/math/Matrix.h"

// Each of the first three columns is where a unit step along that axis ends up, so a point is
// scaled first, then rotated, then moved.
Matrix4 Matrix4::Pose(Vector3 position, Quaternion rotation, Vector3 scale) {
    return {{{rotation.Right() * scale.x, 0},
             {rotation.Up() * scale.y, 0},
             {rotation.Forward() * scale.z, 0},
             {position, 1}}};
}

Matrix4 Matrix4::Perspective(float verticalDegrees, float aspect, float nearPlane, float farPlane) {
    // The zoom is 1 at 90 degrees: the view then reaches as far up as it is deep. Both aspect and
    // depth are divisors and must not be 0.
    float half = verticalDegrees * DegToRad / 2, zoom = Cos(half) / Sin(half), depth = farPlane - nearPlane;
    // The 1 in the third column copies z into w, so that dividing by w shrinks things with
    // distance. With planes at 0.5 and 100, z = 0.5 gives -0.5 / 0.5 = -1 and z = 100 gives 100 /
    // 100 = 1.
    return {{{zoom / aspect, 0, 0, 0},
             {0, zoom, 0, 0},
             {0, 0, (farPlane + nearPlane) / depth, 1},
             {0, 0, -2 * farPlane * nearPlane / depth, 0}}};
}

Matrix4 Matrix4::Orthographic(float left, float right, float bottom, float top, float nearPlane,
                              float farPlane) {
    float width = right - left, height = top - bottom, depth = farPlane - nearPlane;
    // Each range is scaled to a length of 2 and centred on 0: depths 0..10 become z / 5 - 1. w
    // stays 1, so distance does not change the size.
    return {{{2 / width, 0, 0, 0},
             {0, 2 / height, 0, 0},
             {0, 0, 2 / depth, 0},
             {-(right + left) / width, -(top + bottom) / height, -(farPlane + nearPlane) / depth, 1}}};
}

Matrix4 Matrix4::operator*(const Matrix4& b) const {
    Matrix4 result;
    for (int i = 0; i < 4; ++i) result.columns[i] = *this * b.columns[i];
    return result;
}

Vector4 Matrix4::operator*(Vector4 v) const {
    return columns[0] * v.x + columns[1] * v.y + columns[2] * v.z + columns[3] * v.w;
}

// The translation column is multiplied by w, so 1 adds it and 0 leaves it out.
Vector3 Matrix4::Point(Vector3 p) const { return (*this * Vector4(p, 1)).Xyz(); }
Vector3 Matrix4::Direction(Vector3 v) const { return (*this * Vector4(v, 0)).Xyz(); }

// Uses the 2x2 determinants of the left and the right half. In double, since scales can be small.
Matrix4 Matrix4::Inverse() const {
    double m[4][4]; // [column][row]
    for (int i = 0; i < 4; ++i) {
        m[i][0] = columns[i].x, m[i][1] = columns[i].y, m[i][2] = columns[i].z, m[i][3] = columns[i].w;
    }
    auto pair = [&](int a, int b, int row1, int row2) {
        return m[a][row1] * m[b][row2] - m[b][row1] * m[a][row2];
    };
    // The suffixes 0 to 5 stand for the row pairs 01, 02, 03, 12, 13 and 23, in both halves.
    double a0 = pair(0, 1, 0, 1), a1 = pair(0, 1, 0, 2), a2 = pair(0, 1, 0, 3), a3 = pair(0, 1, 1, 2),
           a4 = pair(0, 1, 1, 3), a5 = pair(0, 1, 2, 3);
    double b0 = pair(2, 3, 0, 1), b1 = pair(2, 3, 0, 2), b2 = pair(2, 3, 0, 3), b3 = pair(2, 3, 1, 2),
           b4 = pair(2, 3, 1, 3), b5 = pair(2, 3, 2, 3);
    // Each pair of rows on the left meets the two remaining rows on the right, such as 01 with 23
    // in a0 * b5.
    double determinant = a0 * b5 - a1 * b4 + a2 * b3 + a3 * b2 - a4 * b1 + a5 * b0;
    // A scale of 0 along an axis ends here; the zero matrix then sends every point to the origin
    // instead of dividing by 0.
    if (determinant == 0) return {{{}, {}, {}, {}}};

    auto row = [&](double x, double y, double z, double w) {
        return Vector4(float(x / determinant), float(y / determinant), float(z / determinant),
                       float(w / determinant));
    };
    // The formula takes the first index of m as the row, which reads the matrix transposed. What
    // it yields as rows are therefore the columns of the inverse, and they are stored as such.
    return {{row(m[1][1] * b5 - m[1][2] * b4 + m[1][3] * b3, -m[0][1] * b5 + m[0][2] * b4 - m[0][3] * b3,
                 m[3][1] * a5 - m[3][2] * a4 + m[3][3] * a3, -m[2][1] * a5 + m[2][2] * a4 - m[2][3] * a3),
             row(-m[1][0] * b5 + m[1][2] * b2 - m[1][3] * b1, m[0][0] * b5 - m[0][2] * b2 + m[0][3] * b1,
                 -m[3][0] * a5 + m[3][2] * a2 - m[3][3] * a1, m[2][0] * a5 - m[2][2] * a2 + m[2][3] * a1),
             row(m[1][0] * b4 - m[1][1] * b2 + m[1][3] * b0, -m[0][0] * b4 + m[0][1] * b2 - m[0][3] * b0,
                 m[3][0] * a4 - m[3][1] * a2 + m[3][3] * a0, -m[2][0] * a4 + m[2][1] * a2 - m[2][3] * a0),
             row(-m[1][0] * b3 + m[1][1] * b1 - m[1][2] * b0, m[0][0] * b3 - m[0][1] * b1 + m[0][2] * b0,
                 -m[3][0] * a3 + m[3][1] * a1 - m[3][2] * a0, m[2][0] * a3 - m[2][1] * a1 + m[2][2] * a0)}};
}

Matrix4 Matrix4::Transposed() const {
    const Vector4 &a = columns[0], &b = columns[1], &c = columns[2], &d = columns[3];
    return {{{a.x, b.x, c.x, d.x}, {a.y, b.y, c.y, d.y}, {a.z, b.z, c.z, d.z}, {a.w, b.w, c.w, d.w}}};
}
