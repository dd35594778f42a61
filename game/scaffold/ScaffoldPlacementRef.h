// Marks, in a piece's template, a point that counts when players aim where the piece shall go. Without any, the
// middle of its connection points does.
#pragma once

#include "engine/objects/Component.h"

class ScaffoldPlacementRef : public Component {
    COMPONENT(ScaffoldPlacementRef, Component);
};
