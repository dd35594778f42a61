// How a hat sways in its wearer's view: against each movement, on soft springs.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/player/items/HatItem.h"

namespace {
constexpr float SmoothingFrequency = 12, TeleportSpeed = 30, LongestStep = 0.05f;

Vector3 DegreesBetween(Quaternion from, Quaternion to) {
    float angle;
    Vector3 axis;
    (from.Inverse() * to).ToAngleAxis(angle, axis);
    if (axis.SqrLength() < 1e-4f) return {};
    return axis.Normalized() * (angle > 180 ? angle - 360 : angle);
}

// Approaches the limit, but never reaches it.
Vector3 SoftLimit(Vector3 value, float limit) {
    float length = value.Length();
    if (limit <= 0) return {};
    return length < 1e-4f ? value : value * (limit * (1 - Exp(-length / limit)) / length);
}

// A spring that returns without overshooting.
void SpringTo(Vector3& value, Vector3& velocity, Vector3 target, float frequency, float time) {
    float speed = 2 * Pi * frequency, fade = Exp(-speed * time);
    Vector3 away = value - target, step = (away * speed + velocity) * time;
    value = target + (away + step) * fade;
    velocity = (velocity - step * speed) * fade;
}
}

void HatItem::ResetSway() { _sway = {}; }

void HatItem::UpdateSway() {
    float time = Min(Time::Delta(), LongestStep);
    if (time <= 0) return;
    ItemPose view{_firstPersonView->transform.Position(), _firstPersonView->transform.Rotation()};
    ItemPose last = _sway.lastView.value_or(view);
    _sway.lastView = view;
    Vector3 velocity = view.rotation.Inverse() * (view.position - last.position) / time;
    if (velocity.Length() > TeleportSpeed) velocity = {};
    Vector3 turning = DegreesBetween(last.rotation, view.rotation) / time;

    float share = Approach(2 * Pi * SmoothingFrequency, time);
    _sway.viewVelocity += (velocity - _sway.viewVelocity) * share;
    _sway.viewAngularVelocity += (turning - _sway.viewAngularVelocity) * share;
    SpringTo(_sway.offset, _sway.offsetVelocity,
             SoftLimit(-_sway.viewVelocity * _swayMoveAmount, _swayMaxOffset), _swayFrequency, time);
    SpringTo(_sway.tilt, _sway.tiltVelocity,
             SoftLimit(-_sway.viewAngularVelocity * _swayLookAmount, _swayMaxTilt), _swayFrequency, time);
}
