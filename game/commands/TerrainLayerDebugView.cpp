/*
 * Adds the console command that hides the egg's terrain and draws the flesh of a single type
 * instead. Choose reads the argument, and SetLayer removes the former meshes, switches the
 * terrain's own display and builds one object for each chunk that has such flesh. The meshes are
 * built when the command runs, and nothing here updates them afterwards.
 */
#include "game/commands/TerrainLayerDebugView.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/geometry/Mesh.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/settings/DebugConsole.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainChunk.h"
#include "game/terrain/TerrainTypeRegistry.h"

COMPONENT_CLASS(TerrainLayerDebugView) { FIELDS(terrain); }

void TerrainLayerDebugView::Awake() {
    if (!terrain) LogError("[TerrainLayerDebugView] No EggTerrain");
    // The command holds a Ref instead of a bare this, so typing it after the component is gone
    // does nothing.
    DebugConsole::RegisterCommand("layer",
                                  [self = Ref<TerrainLayerDebugView>(this)](std::string_view argument) {
                                      if (self) self->Choose(argument);
                                  });
}

void TerrainLayerDebugView::OnDisable() {
    // Otherwise the terrain would stay hidden with nobody left to show it.
    if (_layer != All) SetLayer(All);
}

void TerrainLayerDebugView::Choose(std::string_view argument) {
    if (argument.empty()) LogLayers();
    // An argument that isn't a number counts as none: "layer 5" gives 5, "layer" gives All.
    SetLayer(Parse<int32_t>(argument).value_or(All));
}

void TerrainLayerDebugView::LogLayers() const {
    std::string text = "[TerrainLayerDebugView] layer <number>";
    const auto& types = terrain->TypeRegistry()->types;
    for (size_t i = 0; i < types.size(); ++i) {
        const TerrainType* type = types[i].get();
        // Empty slots are listed too, so the numbers shown are the ones to type.
        text += fmt::format("\n  {}: {}", i, type ? type->name : "(empty)");
        if (type && type->paintAs) text += fmt::format(" (rule, paints as {})", type->paintAs->name);
    }
    LogInfo("{}", text);
}

void TerrainLayerDebugView::SetLayer(int layer) {
    // Any negative number means everything.
    _layer = layer < 0 ? All : layer;
    // Comes before the early returns, so old meshes never linger beside a new choice.
    ClearMeshes();
    if (!terrain || !terrain->IsInitialized()) return;
    terrain->SetDebugTerrainHidden(_layer != All);
    if (_layer == All) return;
    const auto& type = terrain->TypeRegistry()->GetType(_layer);
    if (!type || !type->material)
        return LogError("[TerrainLayerDebugView] Terrain type {} has no material", _layer);

    for (int chunk = 0; chunk < int(terrain->Chunks().size()); ++chunk) {
        auto mesh = std::make_shared<Mesh>();
        // Chunks without such flesh get no object.
        if (!terrain->BuildLayerDebugMesh(chunk, _layer, *mesh)) continue;
        Vector3Int id = terrain->Chunks()[size_t(chunk)]->id;
        GameObject& object = GameObject::Create(
            fmt::format("LayerDebug {} ({}, {}, {})", _layer, id.x, id.y, id.z), &terrain->transform);
        auto& renderer = object.Add<MeshRenderer>();
        renderer.mesh = std::move(mesh);
        renderer.materials = {type->material};
        _meshes.push_back(&object);
    }
    LogInfo("[TerrainLayerDebugView] Layer {} ({}): {} chunk meshes", _layer, type->name, _meshes.size());
}

void TerrainLayerDebugView::ClearMeshes() {
    for (const Ref<GameObject>& mesh : _meshes) Destroy(mesh.Get());
    _meshes.clear();
}
