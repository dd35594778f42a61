#include "game/menus/FlyingParts.h"

#include "engine/math/Matrix.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/Canvas.h"

#include <algorithm>

COMPONENT_CLASS(FlyingParts) { FIELDS(gravity, fadeSeconds); }

Matrix4 FlyingParts::PlaceOver(const RectTransform& element, GameObject& object) {
    Transform& canvas = element.RootCanvas()->transform;
    const Transform* branch = &element.transform;
    while (branch->Parent() != &canvas) branch = branch->Parent();
    object.transform.SetParent(&canvas, false);
    object.transform.SetSiblingIndex(branch->SiblingIndex() + 1);
    object.Get<RectTransform>()->Size(); // lays it out now
    return object.transform.LocalToWorld().Inverse();
}

Vector2 FlyingParts::Part::Place(Vector2 offset) const {
    float cos = Cos(angle), sin = Sin(angle);
    return position + Vector2(offset.x * cos - offset.y * sin, offset.x * sin + offset.y * cos);
}

float FlyingParts::Opacity(const Part& part) const { return Clamp01((part.life - _age) / fadeSeconds); }

void FlyingParts::Update() {
    float step = Time::UnscaledDelta();
    _age += step;
    for (Part& part : _parts) {
        part.velocity.y -= gravity * step;
        part.velocity *= Clamp01(1 - step * part.drag);
        part.position += part.velocity * step;
        part.angle += part.spin * step;
    }
    MarkDirty();
    if (std::ranges::all_of(_parts, [&](const Part& part) { return part.life <= _age; })) Destroy(gameObject);
}
