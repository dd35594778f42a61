// A component that draws meshes with materials. Part i of the mesh takes material i; parts beyond the list
// take its last one. With an empty list, each part takes the material that the mesh names for it.
#pragma once

#include "engine/geometry/Mesh.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/render/Material.h"

class Renderer : public Component {
    COMPONENT(Renderer, Component);

public:
    std::vector<std::shared_ptr<Material>> materials; // shared with all who use the asset
    bool castShadows = true;
    uint32_t renderingLayers = 1; // cameras choose by it
    bool forcedOff = false;       // hides it whatever "enabled" says
    // Planes in its own space: an eye behind all of them sees nothing of it. Without any, each eye may.
    std::vector<Plane> fronts;

    // What it draws, or none. Also on a template.
    virtual const std::shared_ptr<Mesh>& GetMesh() const = 0;

    // The material of a slot as this renderer's own copy, made when first asked for.
    Material& OwnMaterial(size_t slot = 0);

    // Values that only this renderer has, for all its slots or for one, where the slot's own win.
    MaterialValues& Overrides() { return OverridesAt(0); }
    MaterialValues& Overrides(size_t slot) { return OverridesAt(slot + 1); }

    Bounds LocalBounds() const;         // the mesh's exact box
    virtual Bounds WorldBounds() const; // around the turned box

    bool WasVisible() const; // to any camera in the last frame

protected:
    void OnEnable() override;
    void OnDisable() override;

    // For meshes that bend: the mesh as it is drawn, and from there the way into the world for each bone.
    virtual const std::shared_ptr<Mesh>& DrawnMesh() { return GetMesh(); }
    virtual void FindBones(std::vector<Matrix4>& /*poses*/) const {}

private:
    friend class RenderWorld;
    friend class DrawList;
    friend class Painter;
    MaterialValues& OverridesAt(size_t index);
    void Refresh();
    const Material& MaterialOf(size_t part) const;

    std::vector<MaterialValues> _overrides; // for all slots, then for each
    std::vector<std::weak_ptr<Material>> _own;

    // As of the last look at its mesh and pose.
    std::shared_ptr<Mesh> _mesh;
    std::vector<std::shared_ptr<Material>> _meshMaterials; // that the mesh names
    Matrix4 _pose;
    std::vector<Matrix4> _bones, _newBones;
    Bounds _bounds;
    uint32_t _meshVersion = 0;
    uint32_t _change = 0; // counts changes that shadows show
    int64_t _seenInFrame = -1;
    size_t _index = 0; // in the world's list
};
