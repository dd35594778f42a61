#include "engine/render/Light.h"

#include "engine/objects/GameObject.h"
#include "engine/render/RenderWorld.h"

DESCRIBE_ENUM(Light::Kind, Directional, Point, Spot)

COMPONENT_CLASS(Light) { FIELDS(kind, color, intensity, range, angle, innerAngle, shadows); }

void Light::OnEnable() { RenderWorld::Current().lights.push_back(this); }
void Light::OnDisable() { std::erase(RenderWorld::Current().lights, this); }

// For a cone narrower than 90 degrees, the smallest sphere around it is centred on its axis and passes through
// its tip.
Vector3 Light::ReachCenter() const {
    if (kind != Spot || angle >= 90) return transform.Position();
    return transform.Position() + transform.Forward() * ReachRadius();
}

float Light::ReachRadius() const {
    if (kind != Spot || angle >= 90) return range;
    return range / (2 * Cos(angle / 2 * DegToRad));
}

COMPONENT_CLASS(AmbientShade) { FIELDS(size, strength); }

void AmbientShade::OnEnable() { RenderWorld::Current().shades.push_back(this); }
void AmbientShade::OnDisable() { std::erase(RenderWorld::Current().shades, this); }

COMPONENT_CLASS(AmbientLight) { FIELDS(sky, ground, darkSky, darkGround, level); }

void AmbientLight::OnEnable() { RenderWorld::Current().ambients.push_back(this); }
void AmbientLight::OnDisable() { std::erase(RenderWorld::Current().ambients, this); }
