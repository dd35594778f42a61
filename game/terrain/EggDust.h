// Dust that an egg sheds when it shakes
#pragma once

#include "engine/math/Curve.h"
#include "engine/objects/Object.h"
#include "engine/objects/Routine.h"

class EggMeshGenerator;
class ParticleSystem;

namespace EggDust {

// Emits that many particles from all over the egg's surface, distributed over the duration by the curve. The caller
// starts the routine.
Routine EmitOverEgg(Ref<ParticleSystem> dust, Ref<EggMeshGenerator> egg, int count, float duration,
                    Curve curve);
}
