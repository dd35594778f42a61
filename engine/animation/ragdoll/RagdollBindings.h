// The bones of a physical skeleton: the bodies below its object that are named after bones, and their joints.
// At rest they match the animated skeleton at rest, and have the same axes.
#pragma once

#include "engine/animation/HumanBone.h"
#include "engine/physics/joints/ConfigurableJoint.h"

class RagdollBindings : public Component {
    COMPONENT(RagdollBindings, Component);

public:
    struct Bone {
        HumanBone bone;
        Ref<Rigidbody> body;
        Ref<ConfigurableJoint> joint; // null on the hips
        JointDrive power;             // of the joint when it is fully driven
    };

    // Parents first. They are looked up on the first call, which must be before they move.
    std::vector<Bone>& Bones();

private:
    std::vector<Bone> _bones;
};
