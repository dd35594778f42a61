#include "game/shell/EggEffectsManager.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <algorithm>

COMPONENT_CLASS(EggEffectsManager) {
    PRIVATE_FIELDS(seamParticles, faceParticles, peelableParticles, peelParticles, peelReleaseParticles,
                   seamParticlesPerUnit, faceParticlesPerUnit, peelableParticlesPerUnit, peelParticlesPerUnit,
                   peelReleaseParticlesPerUnit, seamSound, peelableSound, peelSound, peelReleaseSound);
}

static Random& Chance() { return Dice(); }

void EggEffectsManager::EmitAlongSeams(const Segments& segments) {
    if (segments.empty()) return;
    Emit(_seamParticles.Get(), _seamParticlesPerUnit, segments);
    Vector3 sum;
    for (auto [a, b] : segments) sum += a + b;
    SoundFX::PlayAt(_seamSound, transform.ToWorldPoint(sum / float(segments.size() * 2)));
}

void EggEffectsManager::EmitOnFaces(const Quads& quads, float area) {
    Emit(_faceParticles.Get(), _faceParticlesPerUnit, quads, area);
}

void EggEffectsManager::EmitPeelable(const Quads& quads, float area, Vector3 place) {
    Emit(_peelableParticles.Get(), _peelableParticlesPerUnit, quads, area);
    SoundFX::PlayAt(_peelableSound, place);
}

void EggEffectsManager::EmitPeel(const Segments& segments, Vector3 place, float done) {
    Emit(_peelParticles.Get(), _peelParticlesPerUnit, segments);
    SoundFX::PlayAt(_peelSound, place, Lerp(0.85f, 1.3f, done)); // each blow sounds like progress
}

void EggEffectsManager::EmitPeelRelease(const Segments& segments, Vector3 place) {
    Emit(_peelReleaseParticles.Get(), _peelReleaseParticlesPerUnit, segments);
    SoundFX::PlayAt(_peelReleaseSound, place);
}

// Evenly along each segment. A rest too short for a particle carries over to the next segment.
void EggEffectsManager::Emit(ParticleSystem* particles, float perMetre, const Segments& segments) {
    constexpr float Jitter = 0.4f;
    if (!particles) return;
    float due = 0;
    for (auto [a, b] : segments) {
        due += Distance(a, b) * perMetre;
        int count = FloorToInt(due);
        due -= float(count);
        for (int i = 0; i < count; ++i) {
            float t = count == 1 ? Chance().Value() : float(i) / float(count - 1);
            t = Clamp01(t + Chance().Float(-Jitter, Jitter) / float(count));
            EmitOne(*particles, LerpUnclamped(a, b, t), (a + b).Normalized());
        }
    }
}

void EggEffectsManager::Emit(ParticleSystem* particles, float perSquareMetre, const Quads& quads,
                             float area) {
    if (!particles || quads.empty()) return;
    int count = std::max(RoundToInt(perSquareMetre * area), 1);
    for (int i = 0; i < count; ++i) {
        const auto& corners = quads[size_t(Chance().Int(0, int(quads.size())))];
        float u = Chance().Value(), v = Chance().Value();
        Vector3 point = LerpUnclamped(LerpUnclamped(corners[0], corners[1], u),
                                      LerpUnclamped(corners[2], corners[3], u), v);
        EmitOne(*particles, point, point.Normalized());
    }
}

void EggEffectsManager::EmitOne(ParticleSystem& particles, Vector3 point, Vector3 outward) {
    float speed = ParticleSystem::Pick(particles.speed);
    particles.Emit(transform.ToWorldPoint(point), transform.ToWorldDirection(outward) * speed);
}
