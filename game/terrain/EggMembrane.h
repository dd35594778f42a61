// The skin behind the diggable flesh, created once when the egg's terrain starts
#pragma once

#include "engine/geometry/Mesh.h"
#include "engine/objects/Component.h"

class EggMeshGenerator;
class Material;

class EggMembrane : public Component {
    COMPONENT(EggMembrane, Component);

public:
    void Generate(const EggMeshGenerator& eggShape, float surfacePadding, float terrainThickness);
    std::shared_ptr<Mesh> BuildMesh(const EggMeshGenerator& eggShape, float innerRadius,
                                    float innerHeight) const;

private:
    std::shared_ptr<Material> _material;
    int _resolution = 10; // cells along an edge of each face of the cube grid
    Ref<GameObject> _membraneGO;
};
