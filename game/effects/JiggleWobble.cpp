#include "game/effects/JiggleWobble.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(JiggleWobble) { FIELDS(target, stiffness, damping, impactAmount, maxDeform); }

Transform& JiggleWobble::Target() const { return target ? target->transform : transform; }

void JiggleWobble::Awake() {
    _restScale = Target().LocalScale();
    for (auto* other : transform.Root().gameObject.GetAllInChildren<JiggleWobble>(true))
        if (&other->Target() == &Target() && other->InstanceId() < InstanceId())
            LogError("JiggleWobble: two JiggleWobbles drive '{}' (on '{}' and '{}')",
                     Target().gameObject.name, other->gameObject.name, gameObject.name);
}

// A blow along an axis makes the object shorter there, and half as much thicker along the other two.
void JiggleWobble::Impulse(Vector3 worldDirection, float strength) {
    if (worldDirection.SqrLength() < 1e-6f) return;
    Vector3 way = Target().ToLocalDirection(worldDirection.Normalized());
    Vector3 share(way.x * way.x, way.y * way.y, way.z * way.z);
    float push = impactAmount * strength * Sqrt(stiffness);
    _x.velocity += push * ((share.y + share.z) / 2 - share.x);
    _y.velocity += push * ((share.x + share.z) / 2 - share.y);
    _z.velocity += push * ((share.x + share.y) / 2 - share.z);
}

void JiggleWobble::LateUpdate() {
    auto deform = [this](Spring& spring) {
        spring.strength = stiffness;
        spring.damper = damping;
        spring.Update(Time::Delta());
        return 1 + Clamp(spring.value, -maxDeform, maxDeform);
    };
    float x = deform(_x), y = deform(_y), z = deform(_z);
    Target().SetLocalScale({_restScale.x * x, _restScale.y * y, _restScale.z * z});
}
