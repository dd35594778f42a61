// A lamp. All its fields can change at any time. Light falls off with the square of the distance and ends at
// its range.
#pragma once

#include "engine/objects/Component.h"

class Light : public Component {
    COMPONENT(Light, Component);

public:
    enum Kind : uint8_t { Directional, Point, Spot };

    Kind kind = Point;
    Color color;
    float intensity = 10; // how bright a white wall is at one metre
    float range = 10;
    float angle = 60;     // of a spot's whole cone, in degrees
    float innerAngle = 0; // of the fully lit part
    bool shadows = false;

    // The sphere that its light can reach. Not for directional lights.
    Vector3 ReachCenter() const;
    float ReachRadius() const;

protected:
    void OnEnable() override;
    void OnDisable() override;
};
ENUM(Light::Kind);

// A place that ambient light hardly gets into, such as a cave: the deeper inside, the darker. Lamps shine
// there as anywhere. Only the first one in the scenes counts.
class AmbientShade : public Component {
    COMPONENT(AmbientShade, Component);

public:
    Vector3 size{5, 5, 5};  // from its middle to its surface, along the world's axes
    float strength = 0.75f; // how much of the ambient light is missing there

protected:
    void OnEnable() override;
    void OnDisable() override;
};

// The light from all sides, between two levels that the game fades between at run time. Only the first one in
// the scenes counts.
class AmbientLight : public Component {
    COMPONENT(AmbientLight, Component);

public:
    Color sky{0.34f, 0.36f, 0.40f}, ground{0.20f, 0.17f, 0.14f};
    Color darkSky{0.020f, 0.024f, 0.036f}, darkGround{0.010f, 0.010f, 0.014f};
    float level = 1; // 0 is dark, 1 is lit

    Color Sky() const { return Lerp(darkSky, sky, level); }
    Color Ground() const { return Lerp(darkGround, ground, level); }

protected:
    void OnEnable() override;
    void OnDisable() override;
};
