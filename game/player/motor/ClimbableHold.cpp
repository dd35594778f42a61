#include "game/player/motor/ClimbableHold.h"

#include "engine/objects/GameObject.h"

DESCRIBE_ENUM(HoldType, Free, Point, Line)
DESCRIBE_ENUM(HandAllowance, Both, LeftOnly, RightOnly)

COMPONENT_CLASS(ClimbableHold) {
    FIELDS(holdType, allowedHand, pointGrabOffset, lineDirection, lineGrabOffset, lineHalfLength,
           wallNormalDirection, useHitNormal, grabEffects);
}

bool ClimbableHold::CanGrabWithHand(bool isLeftHand) const {
    return allowedHand == HandAllowance::Both || (allowedHand == HandAllowance::LeftOnly) == isLeftHand;
}

Vector3 ClimbableHold::GetWallNormal() const {
    return transform.ToWorldDirection(wallNormalDirection).Normalized();
}

Vector3 ClimbableHold::GetWallNormal(Vector3 hitNormal) const {
    return useHitNormal ? hitNormal.Normalized() : GetWallNormal();
}

Vector3 ClimbableHold::GetLineDirection() const {
    return transform.ToWorldVector(lineDirection).Normalized();
}

Vector3 ClimbableHold::GetClosestPointOnLine(Vector3 position) const {
    Vector3 half = lineDirection.Normalized() * lineHalfLength;
    Vector3 start = transform.ToWorldPoint(-half), line = transform.ToWorldPoint(half) - start;
    if (line.SqrLength() == 0) return start; // a line of zero length is a point
    return start + line * Clamp01(Dot(position - start, line) / line.SqrLength());
}

Vector3 ClimbableHold::GetConstrainedGrabPoint(Vector3 hitPoint) const {
    switch (holdType) {
    case HoldType::Point: return transform.ToWorldPoint(pointGrabOffset);
    case HoldType::Line: return GetClosestPointOnLine(hitPoint) + transform.ToWorldVector(lineGrabOffset);
    default: return hitPoint;
    }
}

void ClimbableHold::PlayGrabEffects(Vector3 grabPosition, std::optional<Quaternion> pickRotation) const {
    if (grabEffects) grabEffects->PlayEffects(grabPosition, GetWallNormal(), &transform, pickRotation);
}
