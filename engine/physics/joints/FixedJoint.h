#pragma once

#include "engine/physics/joints/Joint.h"

class FixedJoint : public Joint {
    COMPONENT(FixedJoint, Joint);

protected:
    JointRules Rules() const override { return {}; }
};
