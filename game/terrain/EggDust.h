// Dust that an egg sheds when it shakes.
#pragma once

#include "engine/math/Curve.h"
#include "engine/objects/Object.h"
#include "engine/objects/Routine.h"

class EggMeshGenerator;
class ParticleSystem;

namespace EggDust {

// So many particles from all over the egg's surface, spread over some seconds as the curve says. The caller
// starts the routine.
Routine EmitOverEgg(Ref<ParticleSystem> dust, Ref<EggMeshGenerator> egg, int count, float duration,
                    Curve curve);
}
