#include "game/facility/EggStand.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(EggStand) { FIELDS(radius, height); }

Vector3 EggStand::Axis() const { return transform.Position(); }

Vector3 EggStand::SurfacePoint(float worldY, float azimuth, Vector3& normal) const {
    normal = {Cos(azimuth), 0, Sin(azimuth)};
    return Vector3(Axis().x, worldY, Axis().z) + normal * radius;
}
