// Soft shadows under everything solid that stands on something: furniture, machines, crates. Lamps that light
// a room evenly cast none that can be seen, and without any, things seem to float. They are all in one mesh
// that is made only once, so this is for things that stay where they are.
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
    float largest = 6;                      // metres; anything larger is a room
    std::vector<std::string> ignoredLayers; // of things that move after all, such as doors

protected:
    void Start() override;

private:
    void LayUnder(const MeshRenderer& thing, Mesh& shadows) const;
};
