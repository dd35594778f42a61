// Marks the collider that keeps a piece's room free of other pieces, also while it is not bolted yet.
#pragma once

#include "engine/objects/Component.h"

class ScaffoldBlockerCollider : public Component {
    COMPONENT(ScaffoldBlockerCollider, Component);
};
