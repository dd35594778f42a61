#include "game/player/ragdoll/RagdollCorpseClone.h"

#include "engine/animation/ragdoll/RagdollAnimator.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/ragdoll/RagdollStateController.h"

COMPONENT_CLASS(RagdollCorpseClone) {}

Transform* RagdollCorpseClone::CorpseHips() const {
    return HasCorpse() ? &_bones.front()->transform : nullptr;
}

void RagdollCorpseClone::Build(Vector3 velocity) {
    if (HasCorpse()) return;
    RagdollAnimator& ragdoll =
        gameObject.Get<RagdollStateController>()->MakeLimpSkeleton(nullptr, velocity, _bones);
    _skeleton = ragdoll.gameObject;
    ragdoll.animator = nullptr; // the visible body here is the player's
    for (const RagdollBindings::Bone& bone : _skeleton->Get<RagdollBindings>()->Bones())
        if (bone.joint) bone.joint->drive = {0, bone.power.damper, bone.power.maxForce};
}

void RagdollCorpseClone::ApplyPoseToSource() {
    const std::vector<Ref<Rigidbody>>& own = gameObject.Get<RagdollStateController>()->Bones();
    for (size_t i = 0; i < std::min(own.size(), _bones.size()); ++i) {
        own[i]->Teleport(_bones[i]->Position(), _bones[i]->Rotation());
        own[i]->SetVelocity({});
        own[i]->SetAngularVelocity({});
    }
}

void RagdollCorpseClone::Clear() {
    if (_skeleton) _skeleton->SetActive(false), Destroy(*_skeleton);
    _skeleton = nullptr;
    _bones.clear();
}
