// A component that draws meshes with materials. Part i of the mesh uses material i; parts beyond the list use
// its last one. With an empty list, each part uses the material that the mesh specifies for it.
#pragma once

#include "engine/geometry/Mesh.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/render/Material.h"

class Renderer : public Component {
    COMPONENT(Renderer, Component);

public:
    std::vector<std::shared_ptr<Material>> materials; // shared with everyone who uses the asset
    bool castShadows = true;
    uint32_t renderingLayers = 1; // for cameras to choose by
    bool forcedOff = false;       // hides it, even if it is enabled
    // Planes in its own space: an eye behind all of them sees nothing of it. Without any, every eye can.
    std::vector<Plane> fronts;

    // What it draws, or null. Works on a template too.
    virtual const std::shared_ptr<Mesh>& GetMesh() const = 0;

    // A slot's material as this renderer's own copy, which is made on the first call.
    Material& OwnMaterial(size_t slot = 0);

    // Values for this renderer only, for all its slots or for one; the slot's own win.
    MaterialValues& Overrides() { return OverridesAt(0); }
    MaterialValues& Overrides(size_t slot) { return OverridesAt(slot + 1); }

    Bounds LocalBounds() const;         // the mesh's exact box
    virtual Bounds WorldBounds() const; // around the rotated box

    bool WasVisible() const; // to any camera, in the last frame

protected:
    void OnEnable() override;
    void OnDisable() override;

    // For meshes that bend: the mesh as it is drawn, and each bone's transform from it into the world.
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

    // As of the last check of its mesh and pose.
    std::shared_ptr<Mesh> _mesh;
    std::vector<std::shared_ptr<Material>> _meshMaterials; // those that the mesh specifies
    Matrix4 _pose;
    std::vector<Matrix4> _bones, _newBones;
    Bounds _bounds;
    uint32_t _meshVersion = 0;
    uint32_t _change = 0; // counts changes that affect shadows
    int64_t _seenInFrame = -1;
    size_t _index = 0; // in the world's list
};
