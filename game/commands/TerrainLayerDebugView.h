// Shows only the egg's flesh of one type, including what is behind other flesh: "layer 5". "layer" shows everything
// again. Where the shell hides it, "freecam" helps.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string_view>
#include <vector>

class EggTerrain;

class TerrainLayerDebugView : public Component {
    COMPONENT(TerrainLayerDebugView, Component);

public:
    static constexpr int All = -1;
    void SetLayer(int layer); // a type's number

protected:
    void Awake() override;
    void OnDisable() override;

private:
    void Choose(std::string_view argument);
    void LogLayers() const;
    void ClearMeshes();

    Ref<EggTerrain> terrain; // set in the scene
    int _layer = All;
    std::vector<Ref<GameObject>> _meshes; // one for each chunk that has such flesh
};
