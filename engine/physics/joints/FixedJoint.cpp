#include "engine/physics/joints/FixedJoint.h"

COMPONENT_CLASS(FixedJoint) {}
