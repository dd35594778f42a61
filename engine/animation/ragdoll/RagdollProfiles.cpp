#include "engine/animation/ragdoll/RagdollProfiles.h"

DESCRIBE_RECORD(BoneProfile, positionAlpha, positionDampingRatio, rotationAlpha, rotationDampingRatio)
DESCRIBE_RECORD(NamedBoneProfile, bone, profile)
DESCRIBE_RECORD(AnimationProfile, name, all, bones)
DESCRIBE_RECORD(NamedBonePower, bone, power)
DESCRIBE_RECORD(PowerProfile, name, all, bones)

BoneProfile AnimationProfile::Of(HumanBone bone) const {
    for (const NamedBoneProfile& own : bones)
        if (own.bone == NameOf(bone)) return own.profile;
    return all;
}

JointDrive PowerProfile::Of(HumanBone bone) const {
    for (const NamedBonePower& own : bones)
        if (own.bone == NameOf(bone)) return own.power;
    return all;
}
