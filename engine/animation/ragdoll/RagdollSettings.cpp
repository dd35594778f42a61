#include "engine/animation/ragdoll/RagdollSettings.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(RagdollSettings) {
    FIELDS(powerProfile);
    type.Requires<RagdollBindings>();
}

void RagdollSettings::Apply() {
    if (!powerProfile) return;
    for (RagdollBindings::Bone& bone : gameObject.Get<RagdollBindings>()->Bones()) {
        bone.power = powerProfile->Of(bone.bone);
        if (bone.joint) bone.joint->drive = bone.power;
    }
}
