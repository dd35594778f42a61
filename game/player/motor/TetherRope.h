// A cord between two points that bends around whatever is in its way, and straightens when it is free again. Each
// peer simulates its own.
//
//     TetherRope.cpp          the cord and its bends
//     TetherRope_Corners.cpp  where it bends around a thing
#pragma once

#include "engine/objects/Component.h"

#include <optional>
#include <vector>

class BoxCollider;
class CapsuleCollider;
class Collider;
class SphereCollider;

class TetherRope : public Component {
    COMPONENT(TetherRope, Component);

public:
    Ref<GameObject> startPoint, endPoint; // the anchor, and what moves
    float wrapRadius = 0.1f;              // between a bend and the surface
    int maxWrapPoints = 50;
    bool WrappingEnabled = false; // otherwise its bends stay as they are

    int WrapCount() const { return int(_wrapPoints.size()); }
    Vector3 GetSwingPivot() const;                  // the last bend, or the start if there is none
    float GetRopeLength() const;                    // along all bends
    void GetPath(std::vector<Vector3>& path) const; // from the start to the end; into the caller's list
    void ClearWrapPoints() { _wrapPoints.clear(); }

protected:
    void Awake() override;
    void LateUpdate() override { UpdateWrapping(); }

private:
    struct WrapPoint {
        Vector3 position;
        int winding; // the direction in which it turns there, seen from above: 1 or -1
    };

    Vector3 PathPoint(int index) const; // 0 is the start, WrapCount() + 1 the end
    void UpdateWrapping();
    void RemoveUnneededWraps();
    void CheckForUnwrap();
    bool TryAddWrapPoint(int segment);

    // Where a cord from `a` to `b` bends around a thing.
    bool IsBlocked(Vector3 from, Vector3 to) const;
    bool IsUsable(Vector3 corner, Vector3 a, Vector3 b) const; // the cord can reach it from at least one side
    using Corner = std::optional<Vector3>;
    Corner FindBestWrapCorner(Vector3 a, Vector3 b, const Collider& thing) const;
    Corner FindWrapPointInDirection(Vector3 from, Vector3 to, Vector3 a, Vector3 b,
                                    const Collider& thing) const;
    Corner FindBoxEdgeWrapPoint(Vector3 a, Vector3 b, const BoxCollider& box) const;
    Corner FindSphereWrapPoint(Vector3 a, Vector3 b, const SphereCollider& sphere) const;
    Corner FindCapsuleWrapPoint(Vector3 a, Vector3 b, const CapsuleCollider& capsule) const;
    Corner PickTangent(Vector3 center, Vector3 out, Vector3 axis, float radius, Vector3 a, Vector3 b) const;

    std::vector<WrapPoint> _wrapPoints; // from the start on
    uint32_t _layers = 0;               // what it bends around
};
