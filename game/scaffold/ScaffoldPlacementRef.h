// Marks, in a piece's template, a point that is compared with the player's aim when placing it. Without any, the
// middle of its connection points is used.
#pragma once

#include "engine/objects/Component.h"

class ScaffoldPlacementRef : public Component {
    COMPONENT(ScaffoldPlacementRef, Component);
};
