// Marks the places on the ground near the player where a pole can be started. Only this peer sees them.
#pragma once

#include "engine/objects/Component.h"
#include "game/scaffold/MarkerPool.h"

class Material;
class Mesh;
class ScaffoldManager;

class PoleSpotMarkers : public Component {
    COMPONENT(PoleSpotMarkers, Component);

public:
    static PoleSpotMarkers& Create(std::shared_ptr<Material> material, std::shared_ptr<Mesh> mesh);

    void Refresh(const ScaffoldManager& manager, Vector3 viewer, float radius);

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    void Rebuild(const ScaffoldManager& manager);

    std::shared_ptr<Material> _material;
    std::shared_ptr<Mesh> _mesh;
    MarkerPool _markers;
    size_t _builtCount = 0; // number of pieces when the places were last searched
    int _builtNextId = -1;
};
