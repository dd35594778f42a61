// Marks the collider that keeps other pieces out of a piece's space, even while it isn't bolted yet.
#pragma once

#include "engine/objects/Component.h"

class ScaffoldBlockerCollider : public Component {
    COMPONENT(ScaffoldBlockerCollider, Component);
};
