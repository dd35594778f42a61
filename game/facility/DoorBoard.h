// A board with its nails.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class DoorNail;

class DoorBoard : public Component {
    COMPONENT(DoorBoard, Component);

public:
    const std::vector<Ref<DoorNail>>& Nails() const { return nails; }

private:
    std::vector<Ref<DoorNail>> nails; // set in the scene
};
