#include "game/player/body/GroundShadow.h"

#include "engine/animation/Animator.h"
#include "engine/geometry/Mesh.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Shader.h"
#include "game/player/motor/GroundLayers.h"

COMPONENT_CLASS(GroundShadow) { FIELDS(strength, standing, fadeHeight); }

static const Shader s_shadow("Ground shadow", R"glsl(
uniform float _Strength = 0;
uniform vec4 _Core = vec4(0, 0, 0.75, 0); // metres to each side where it is darkest, and over which it fades
void Describe(inout Surface s) {
    s.albedo = s.emission = vec3(0);
    s.alpha = _Strength * smoothstep(_Core.z, 0, length(max(abs(s.local.xz) - _Core.xy, 0)));
}
)glsl",
                             {.blend = Blend::Transparent, .isLit = false});

void GroundShadow::Awake() {
    _animator = gameObject.GetInParents<Animator>();
    // Not earlier, so that it isn't outlined, or visible in the shop's pictures.
    _renderer = gameObject.Add<MeshRenderer>();
    _renderer->mesh = Assets::Load<Mesh>("Meshes/Crew/Shadow");
    _renderer->castShadows = false;
    Vector3 half = transform.LocalScale() * 0.75f; // its edge is as soft under a cart as under a body
    float fade = Min(Min(half.x, half.z), 0.75f);
    _renderer->Overrides().Set("_Core", Vector4(half.x - fade, half.z - fade, fade, 0));
}

void GroundShadow::LateUpdate() {
    const Transform* hips = _animator ? _animator->Bone(HumanBone::Hips) : nullptr;
    const Transform& body = hips ? *hips : *transform.Parent();
    constexpr float inside = 0.12f; // how far above it the ray begins, which is still below a cart's parts
    Vector3 middle = body.Position() + Vector3{0, inside, 0};
    RaycastHit ground;
    _renderer->forcedOff = !Physics::Raycast(middle, {0, -1, 0}, ground, inside + standing + fadeHeight,
                                             GroundLayers(), Physics::Triggers::Ignore);
    if (_renderer->forcedOff) return;
    Quaternion slope = Quaternion::FromToRotation(Vector3::Up(), ground.normal);
    transform.SetPose(ground.point + ground.normal * 0.01f,
                      slope * Quaternion::Euler(0, body.EulerAngles().y, 0));
    float above = Max(ground.distance - inside - standing, 0);
    _renderer->Overrides().Set("_Strength", strength * (1 - above / fadeHeight));
}
