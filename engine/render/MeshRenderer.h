// Draws one mesh: "MeshRenderer": {"mesh": "Meshes/Bed", "materials": ["Materials/Paint"]}.
#pragma once

#include "engine/render/Renderer.h"

class MeshRenderer : public Renderer {
    COMPONENT(MeshRenderer, Renderer);

public:
    std::shared_ptr<Mesh> mesh;
    const std::shared_ptr<Mesh>& GetMesh() const override { return mesh; }
};
