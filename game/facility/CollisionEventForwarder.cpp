#include "game/facility/CollisionEventForwarder.h"

COMPONENT_CLASS(CollisionEventForwarder) {}
