/*
 * Describes a box as a volume for the mesh to be built with. If shutBy names layers, it also looks
 * about four times a second whether something on them is in the box's middle, and opens or shuts
 * the ground to match.
 */
#include "engine/navigation/NavigationArea.h"

#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"

COMPONENT_CLASS(NavigationArea) { FIELDS(area, isGround, center, size, shutBy); }

NavigationVolume NavigationArea::Volume() const {
    NavigationVolume volume;
    Vector3 half = size * 0.5f;
    // The corners must go round in this direction, because NavigationVolume::Contains tells inside
    // from outside by it.
    Vector3 bottom[] = {{-half.x, -half.y, -half.z},
                        {-half.x, -half.y, half.z},
                        {half.x, -half.y, half.z},
                        {half.x, -half.y, -half.z}};
    for (int i = 0; i < 4; ++i) volume.corners[i] = transform.ToWorldPoint(center + bottom[i]);
    volume.height = size.y * transform.WorldScale().y;
    volume.area = isGround ? area : NavigationVolume::NoGround;
    return volume;
}

void NavigationArea::Update() {
    constexpr double interval = 0.25;
    if (shutBy.empty() || Time::Now() < _nextLook || !Navigation::HasMesh()) return;
    _nextLook = Time::Now() + interval;
    Vector3 extent = transform.WorldScale() * size;
    bool open = !Physics::CheckBox(transform.ToWorldPoint(center), Vector3(0.1f, 0.3f, 0.5f) * extent,
                                   transform.Rotation(), Layers::Mask(shutBy));
    // SetPassable goes through the whole mesh and makes agents search again, so it is called only
    // when the answer changes.
    if (open != _open) Navigation::SetPassable(Volume(), open);
    _open = open;
}
