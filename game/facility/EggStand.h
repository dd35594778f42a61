// The round stand under the egg, for things that climb over the egg's outside. The object is at the middle of its
// top.
#pragma once

#include "engine/objects/Component.h"

class EggStand : public Component {
    COMPONENT(EggStand, Component);

public:
    float radius = 2, height = 4;

    float TopY() const { return Axis().y; }
    float BottomY() const { return TopY() - height; }
    Vector3 Axis() const; // a point on it, at the top
    bool Spans(float worldY) const { return worldY >= BottomY() && worldY <= TopY(); }
    // `azimuth` is in radians, from the world's x axis towards z.
    Vector3 SurfacePoint(float worldY, float azimuth, Vector3& normal) const;
};
