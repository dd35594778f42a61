#include "game/player/body/GroundShadow.h"

#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/Shader.h"
#include "game/player/motor/GroundLayers.h"

COMPONENT_CLASS(GroundShadow) {
    FIELDS(strength, fadeHeight);
    type.Requires<MeshRenderer>();
}

static const Shader s_shadow("Ground shadow", R"glsl(
uniform float _Strength = 0;
void Describe(inout Surface s) {
    s.albedo = s.emission = vec3(0);
    s.alpha = _Strength * smoothstep(0.75, 0, length(s.local.xz));
}
)glsl",
                             {.blend = Blend::Transparent, .isLit = false});

void GroundShadow::Awake() {
    _animator = gameObject.GetInParents<Animator>();
    _renderer = gameObject.Get<MeshRenderer>();
}

void GroundShadow::LateUpdate() {
    constexpr float standing = 1; // where the hips are then, at most
    const Transform* hips = _animator ? _animator->Bone(HumanBone::Hips) : nullptr;
    RaycastHit ground;
    _renderer->forcedOff =
        !hips || !Physics::Raycast(hips->Position(), {0, -1, 0}, ground, standing + fadeHeight,
                                   GroundLayers(), Physics::Triggers::Ignore);
    if (_renderer->forcedOff) return;
    transform.SetPose(ground.point + ground.normal * 0.01f,
                      Quaternion::FromToRotation(Vector3::Up(), ground.normal));
    float above = Max(ground.distance - standing, 0);
    _renderer->Overrides().Set("_Strength", strength * (1 - above / fadeHeight));
}
