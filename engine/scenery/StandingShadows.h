// Soft shadows under all that is solid and stands on something: furniture, machines, crates. Lamps that light a room
// evenly cast none that could be seen, and without one things seem to float. One mesh has them all; they are laid
// out once, so it is for what stays where it is.
#pragma once

#include "engine/objects/Component.h"

#include <string>
#include <vector>

class Mesh;
class MeshRenderer;

class StandingShadows : public Component {
    COMPONENT(StandingShadows, Component);

public:
    float strength = 0.75f;
    float largest = 6;                      // metres; what is larger is a room
    std::vector<std::string> ignoredLayers; // of what moves nevertheless, such as doors

protected:
    void Start() override;

private:
    void LayUnder(const MeshRenderer& thing, Mesh& shadows) const;
};
