// A ladder that players climb. Its forward axis points away from the face that they climb on; rungs are at world
// heights 0.04 + 0.5 n.
#pragma once

#include "engine/objects/Component.h"

#include <vector>

class Collider;

class Ladder : public Component {
    COMPONENT(Ladder, Component);

public:
    Vector3 FaceNormal() const;
    // Its own, then those of its parent. Limbs on the rungs pass through them.
    const std::vector<Ref<Collider>>& LadderColliders() const { return _colliders; }

    // The ladder that a ray hits, ignoring other triggers; null if something solid is in front of it.
    static Ladder* Find(Vector3 origin, Vector3 direction, float distance);

protected:
    void Awake() override;

private:
    std::vector<Ref<Collider>> _colliders;
};
