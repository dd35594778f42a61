// What a pill looks like: one of several meshes.
#pragma once

#include "engine/geometry/Mesh.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class PillVisual : public Component {
    COMPONENT(PillVisual, Component);

public:
    int VariantCount() const { return int(_meshes.size()); }
    void Show(int index); // wraps around

protected:
    void Awake() override;

private:
    std::vector<std::shared_ptr<Mesh>> _meshes;
};
