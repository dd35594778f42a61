// How a ragdoll follows the animation, as data.
//
//     {"all": {"positionAlpha": 0.5, "rotationAlpha": 0.5},
//      "bones": [{"bone": "Hips", "profile": {"positionAlpha": 0.8}}]}
#pragma once

#include "engine/animation/HumanBone.h"
#include "engine/data/Type.h"
#include "engine/physics/joints/Joint.h"

#include <string>
#include <vector>

// How strongly a bone's body is pulled to its place in the world: 0 is not at all, 1 all the way in one
// physics step. A damping ratio of 1 gets there without swinging; less is livelier.
struct BoneProfile {
    float positionAlpha = 0, positionDampingRatio = 1;
    float rotationAlpha = 0, rotationDampingRatio = 1;
    RECORD(BoneProfile);
};

struct NamedBoneProfile {
    std::string bone;
    BoneProfile profile;
    RECORD(NamedBoneProfile);
};

struct AnimationProfile {
    std::string name;
    BoneProfile all; // for bones that are not named
    std::vector<NamedBoneProfile> bones;
    BoneProfile Of(HumanBone bone) const;
    RECORD(AnimationProfile);
};

struct NamedBonePower {
    std::string bone;
    JointDrive power;
    RECORD(NamedBonePower);
};

// The strength of the muscles: what turns each bone's joint to its animated angle.
struct PowerProfile {
    std::string name;
    JointDrive all;
    std::vector<NamedBonePower> bones;
    JointDrive Of(HumanBone bone) const;
    RECORD(PowerProfile);
};
