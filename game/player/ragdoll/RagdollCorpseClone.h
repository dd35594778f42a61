// The body that a player has left: a copy of its bones, which falls and lies there while the player walks on. It is
// simulated on the player's own peer, but not visible there; NetworkRagdollSync shows it to the others.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class Rigidbody;

class RagdollCorpseClone : public Component {
    COMPONENT(RagdollCorpseClone, Component);

public:
    bool HasCorpse() const { return bool(_skeleton); }
    Transform* CorpseHips() const; // null without a corpse
    const std::vector<Ref<Rigidbody>>& CorpseBones() const { return _bones; }

    void Build(Vector3 velocity);
    void ApplyPoseToSource(); // puts the player's own limp body where the corpse is lying
    void Clear();

protected:
    void OnDestroy() override { Clear(); }

private:
    Ref<GameObject> _skeleton;
    std::vector<Ref<Rigidbody>> _bones;
};
