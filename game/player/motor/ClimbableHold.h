// A hand hold on a wall: anywhere on it, at one point, or along a line. Everything is relative to the hold's object.
#pragma once

#include "engine/objects/Component.h"
#include "game/player/motor/HoldGrabEffects.h"

enum class HoldType : int32_t { Free, Point, Line };
enum class HandAllowance : int32_t { Both, LeftOnly, RightOnly };
ENUM(HoldType);
ENUM(HandAllowance);

class ClimbableHold : public Component {
    COMPONENT(ClimbableHold, Component);

public:
    HoldType holdType = HoldType::Free;
    HandAllowance allowedHand = HandAllowance::Both;
    Vector3 pointGrabOffset;
    Vector3 lineDirection{1, 0, 0}, lineGrabOffset;
    float lineHalfLength = 1;
    Vector3 wallNormalDirection{0, 0, -1};
    bool useHitNormal = false; // instead of it
    std::shared_ptr<HoldGrabEffects> grabEffects;

    bool CanGrabWithHand(bool isLeftHand) const;
    Vector3 GetWallNormal() const;
    Vector3 GetWallNormal(Vector3 hitNormal) const;
    Vector3 GetLineDirection() const;
    Vector3 GetClosestPointOnLine(Vector3 position) const;
    Vector3 GetConstrainedGrabPoint(Vector3 hitPoint) const; // where a hand that hits this point holds on
    void PlayGrabEffects(Vector3 grabPosition, std::optional<Quaternion> pickRotation) const;
};
