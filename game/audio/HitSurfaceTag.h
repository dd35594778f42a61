// What a strike on an object, or on any of its children, sounds and looks like.
#pragma once

#include "engine/objects/Component.h"

class Collider;

enum class SurfaceType : int32_t {
    Default,
    Shell,
    Terrain,
    Metal,
    Wood,
    Concrete,
    Bolt,
    Player,
    ShellSealed,
    Bone,
    ShellLoose, // for a tool that takes nothing off
    ShellFast,  // for a tool that can't split it
    OutOfReach  // air, a step short of what the tool works on
};
ENUM(SurfaceType);

class HitSurfaceTag : public Component {
    COMPONENT(HitSurfaceTag, Component);

public:
    SurfaceType surface = SurfaceType::Default;
    bool regardlessOfOutcome = false; // even for strikes that did nothing

    static HitSurfaceTag& Add(GameObject& object, SurfaceType surface, bool regardlessOfOutcome = false);
    static SurfaceType Resolve(const Collider* collider);
    static SurfaceType ResolveIneffective(const Collider* collider);
};
