// Knows the bones of a physical skeleton: the bodies below its object that have the names of bones, with the
// joints on them. At rest they stand as the animated skeleton does at rest, and have the same axes.
#pragma once

#include "engine/animation/HumanBone.h"
#include "engine/physics/joints/ConfigurableJoint.h"

class RagdollBindings : public Component {
    COMPONENT(RagdollBindings, Component);

public:
    struct Bone {
        HumanBone bone;
        Ref<Rigidbody> body;
        Ref<ConfigurableJoint> joint; // none on the hips
        JointDrive power;             // of the joint when it is fully driven
    };

    // Parents first. They are looked for when someone first asks, which must be before they move.
    std::vector<Bone>& Bones();

private:
    std::vector<Bone> _bones;
};
