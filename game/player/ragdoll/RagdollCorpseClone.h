// The body that a player has left: a copy of its bones, which falls and lies there while the player goes on.
// It is simulated on the player's own peer, and not seen there; NetworkRagdollSync shows it to the others.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class Rigidbody;

class RagdollCorpseClone : public Component {
    COMPONENT(RagdollCorpseClone, Component);

public:
    bool HasCorpse() const { return bool(_skeleton); }
    Transform* CorpseHips() const; // none without a corpse
    const std::vector<Ref<Rigidbody>>& CorpseBones() const { return _bones; }

    void Build(Vector3 velocity);
    void ApplyPoseToSource(); // the player's own limp body lies down where it lies
    void Clear();

protected:
    void OnDestroy() override { Clear(); }

private:
    Ref<GameObject> _skeleton;
    std::vector<Ref<Rigidbody>> _bones;
};
