#include "engine/animation/ragdoll/RagdollBindings.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(RagdollBindings) {}

std::vector<RagdollBindings::Bone>& RagdollBindings::Bones() {
    if (!_bones.empty()) return _bones;
    for (Rigidbody* body : gameObject.GetAllInChildren<Rigidbody>(true))
        for (int number = 0; number < int(HumanBone::Count); ++number) {
            if (body->gameObject.name != NameOf(HumanBone(number))) continue;
            auto* joint = body->gameObject.Get<ConfigurableJoint>();
            if (joint) joint->TakeRest();
            _bones.push_back({HumanBone(number), body, joint, joint ? joint->drive : JointDrive()});
        }
    return _bones;
}
