#include "game/audio/HitSurfaceTag.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"

DESCRIBE_ENUM(SurfaceType, Default, Shell, Terrain, Metal, Wood, Concrete, Bolt, Player, ShellSealed, Bone,
              ShellLoose, ShellFast, OutOfReach)

COMPONENT_CLASS(HitSurfaceTag) { FIELDS(surface, regardlessOfOutcome); }

HitSurfaceTag& HitSurfaceTag::Add(GameObject& object, SurfaceType surface, bool regardlessOfOutcome) {
    auto& tag = object.Add<HitSurfaceTag>();
    tag.surface = surface;
    tag.regardlessOfOutcome = regardlessOfOutcome;
    return tag;
}

static const HitSurfaceTag* TagOf(const Collider* collider) {
    return collider ? collider->gameObject.GetInParents<HitSurfaceTag>() : nullptr;
}

SurfaceType HitSurfaceTag::Resolve(const Collider* collider) {
    const HitSurfaceTag* tag = TagOf(collider);
    return tag ? tag->surface : SurfaceType::Default;
}

SurfaceType HitSurfaceTag::ResolveIneffective(const Collider* collider) {
    const HitSurfaceTag* tag = TagOf(collider);
    return tag && tag->regardlessOfOutcome ? tag->surface : SurfaceType::Default;
}
