#include "game/terrain/EggDust.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/terrain/EggMeshGenerator.h"

namespace {

void EmitOne(ParticleSystem& dust, const EggMeshGenerator& egg) {
    Vector3 direction = Dice().OnSphere();
    Vector3 away = egg.transform.ToWorldVector(egg.GetSurfaceNormal(direction)).Normalized();
    dust.Emit(egg.transform.ToWorldPoint(egg.GetOuterPoint(direction)),
              away * ParticleSystem::Pick(dust.speed));
}

float CurveArea(const Curve& curve, float duration) {
    if (!curve.HasKeys()) return 0;
    constexpr int Samples = 64;
    float sum = 0;
    for (int i = 0; i <= Samples; ++i)
        sum += Max(0, curve.Evaluate(float(i) / Samples)) * (i == 0 || i == Samples ? 0.5f : 1);
    return sum / Samples * duration;
}
}

Routine EggDust::EmitOverEgg(Ref<ParticleSystem> dust, Ref<EggMeshGenerator> egg, int count, float duration,
                             Curve curve) {
    float area = CurveArea(curve, duration), due = 0;
    int emitted = 0;
    for (float time = 0; dust && egg && emitted < count; time += Time::Delta()) {
        bool isLast = area <= 0 || time >= duration;
        if (!isLast) due += Max(0, curve.Evaluate(time / duration)) * Time::Delta() * float(count) / area;
        int now = isLast ? count - emitted : Min(int(due), count - emitted);
        for (int i = 0; i < now; ++i) EmitOne(*dust, *egg);
        emitted += now;
        due -= float(now);
        if (emitted < count) co_await NextFrame{};
    }
}
