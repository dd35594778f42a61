#include "game/effects/FootprintSystem.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Shader.h"

COMPONENT_CLASS(FootprintSystem) { FIELDS(particles, surfaceOffset, maxCameraDistance); }
COMPONENT_CLASS(FootprintSurface) {}

// Damp dirt: uneven, and darker than the ground below.
static const Shader s_footprint("Footprint", R"glsl(
uniform vec4 _BaseColor = vec4(0.10, 0.085, 0.07, 0.42);

void Describe(inout Surface s) {
    s.albedo = _BaseColor.rgb;
    s.alpha = _BaseColor.a * s.color.a * (0.55 + 0.45 * Noise(s.position * 60));
    s.roughness = 0.9;
}
)glsl",
                                {.blend = Blend::Transparent});

void FootprintSystem::Awake() {
    if (Instance()) {
        LogWarning("[FootprintSystem] duplicate instance on '{}'", gameObject.name);
        return Destroy(*this);
    }
    *s_instance = this;
    if (!particles) LogError("[FootprintSystem] '{}' has no particle system", gameObject.name);
}

void FootprintSystem::OnDestroy() {
    if (*s_instance == this) *s_instance = nullptr;
}

void FootprintSystem::Stamp(const RaycastHit& ground, Vector3 facing) {
    if (!particles || !ground.collider->gameObject.Get<FootprintSurface>()) return;
    const Camera* eye = Camera::PlayerView();
    if (eye && Distance(eye->transform.Position(), ground.point) > maxCameraDistance) return;
    particles->Emit(ground.point + Vector3(0, surfaceOffset, 0), {}, Quaternion::LookRotation(facing));
}
