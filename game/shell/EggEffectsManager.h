// What players see and hear when the shell breaks: cracks dust along new seams, and splinters fly from the faces of
// whatever splits. Each peer shows it for the hits that it applies.
//
// Points are in this object's space, which is the shell's, with its origin in the egg's middle; everything flies away
// from there. Sounds are placed in the world.
#pragma once

#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

#include <array>
#include <utility>
#include <vector>

class ParticleSystem;

class EggEffectsManager : public Component {
    COMPONENT(EggEffectsManager, Component);

public:
    using Segments = std::vector<std::pair<Vector3, Vector3>>;
    using Quads = std::vector<std::array<Vector3, 4>>; // the first two corners face the other two

    void EmitAlongSeams(const Segments& segments);
    void EmitOnFaces(const Quads& quads, float area);
    void EmitPeelable(const Quads& quads, float area, Vector3 place);
    void EmitPeel(const Segments& segments, Vector3 place, float done); // how loose it is, up to 1
    void EmitPeelRelease(const Segments& segments, Vector3 place);

private:
    void Emit(ParticleSystem* particles, float perMetre, const Segments& segments);
    void Emit(ParticleSystem* particles, float perSquareMetre, const Quads& quads, float area);
    void EmitOne(ParticleSystem& particles, Vector3 point, Vector3 outward);

    Ref<ParticleSystem> _seamParticles, _faceParticles, _peelableParticles, _peelParticles,
        _peelReleaseParticles;
    float _seamParticlesPerUnit = 20, _faceParticlesPerUnit = 40, _peelableParticlesPerUnit = 30,
          _peelParticlesPerUnit = 20, _peelReleaseParticlesPerUnit = 40;
    Sound _seamSound, _peelableSound, _peelSound, _peelReleaseSound;
};
