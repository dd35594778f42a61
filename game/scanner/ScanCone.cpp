/*
 * Turns a cone about an aim into points on the egg: it tilts the aim by the radius in evenly
 * spaced directions and asks the egg for its outer point along each.
 */
#include "game/scanner/ScanCone.h"

#include "game/terrain/EggMeshGenerator.h"

std::vector<Vector3> ScanRim(const EggMeshGenerator& egg, Vector3 aim, float radiusDegrees, int points) {
    aim = aim.Normalized();
    // Close to a pole, Up is nearly parallel to the aim and their cross product would vanish, so
    // Forward stands in.
    Vector3 right = Cross(aim, Abs(aim.y) > 0.99f ? Vector3::Forward() : Vector3::Up()).Normalized();
    Vector3 up = Cross(aim, right);
    float along = Cos(radiusDegrees * DegToRad), aside = Sin(radiusDegrees * DegToRad);
    std::vector<Vector3> rim;
    for (int i = 0; i < points; ++i) {
        float turn = float(i) / float(points) * 2 * Pi;
        rim.push_back(egg.GetOuterPoint(aim * along + (right * Cos(turn) + up * Sin(turn)) * aside));
    }
    return rim;
}
