// Makes the scene's navigation mesh when it starts, from all colliders that don't move. One per scene.
#pragma once

#include "engine/navigation/NavigationMesh.h"
#include "engine/objects/Component.h"

class NavigationSurface : public Component {
    COMPONENT(NavigationSurface, Component);

public:
    NavigationSettings settings;
    std::vector<std::string> ignoredLayers;

    void Build(); // call it again after the scene has changed
    static NavigationGeometry Gather(uint32_t layers);

protected:
    void Start() override { Build(); }
    void OnDestroy() override;
};
