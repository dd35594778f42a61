#include "engine/render/View.h"

View::View(Vector3 position, Quaternion rotation, const Matrix4& projection, float nearPlane, float farPlane)
    : position(position), forward(rotation.Forward()), toView(Matrix4::Pose(position, rotation).Inverse()),
      projection(projection), toClip(projection * toView), nearPlane(nearPlane), farPlane(farPlane) {
    // A point is inside if -w <= x, y, z <= w, which makes six planes from the matrix's rows.
    Matrix4 rows = toClip.Transposed();
    for (int i = 0; i < 6; ++i) {
        Vector4 side = i & 1 ? rows.columns[3] - rows.columns[i / 2] : rows.columns[3] + rows.columns[i / 2];
        float length = side.Xyz().Length();
        sides[i] = {side.Xyz() / length, side.w / length};
    }
}
