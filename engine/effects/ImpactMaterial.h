// How one kind of surface looks and sounds when something strikes it: content/Effects/Surfaces.
//
//     {"effects": [
//       {"effect": "Effects/StepDust", "strikers": 24},
//       {"effect": "Effects/ConcreteDust", "minSpeed": 4}]}
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/References.h"

class GameObject;

// What strikes, as bits, so that steps can differ from other strikes.
namespace Striker {
constexpr uint32_t Thing = 1, LeftFoot = 8, RightFoot = 16, Feet = LeftFoot | RightFoot;
}

struct ImpactEffect {
    Ref<GameObject> effect; // a template, placed where they met, with its forward axis away from the surface
    uint32_t strikers = Striker::Thing;
    float minSpeed = 0, maxSpeed = 1e6f;
    RECORD(ImpactEffect);
};

struct ImpactMaterial {
    std::string name;
    bool soft = false; // nothing shows on what it strikes
    std::vector<ImpactEffect> effects;
    RECORD(ImpactMaterial);
};
