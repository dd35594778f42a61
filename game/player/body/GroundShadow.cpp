#include "game/player/body/GroundShadow.h"

#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Shader.h"
#include "game/player/motor/GroundLayers.h"

COMPONENT_CLASS(GroundShadow) {
    FIELDS(strength, standing, fadeHeight);
    type.Requires<MeshRenderer>();
}

static const Shader s_shadow("Ground shadow", R"glsl(
uniform float _Strength = 0;
uniform vec4 _Core = vec4(0); // metres to each side in which it is darkest
void Describe(inout Surface s) {
    s.albedo = s.emission = vec3(0);
    s.alpha = _Strength * smoothstep(0.75, 0, length(max(abs(s.local.xz) - _Core.xy, 0)));
}
)glsl",
                             {.blend = Blend::Transparent, .isLit = false});

void GroundShadow::Awake() {
    _animator = gameObject.GetInParents<Animator>();
    _renderer = gameObject.Get<MeshRenderer>();
    Vector3 half = transform.LocalScale() * 0.75f; // its edge is as soft under a cart as under a body
    _renderer->Overrides().Set("_Core", Vector4(Max(half.x - 0.75f, 0), Max(half.z - 0.75f, 0), 0, 0));
}

void GroundShadow::LateUpdate() {
    const Transform* hips = _animator ? _animator->Bone(HumanBone::Hips) : nullptr;
    const Transform& body = hips ? *hips : *transform.Parent();
    constexpr float inside = 0.12f; // the ray begins so high above it, but below what a cart is made of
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
