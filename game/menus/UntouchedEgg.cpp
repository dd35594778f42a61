#include "game/menus/UntouchedEgg.h"

#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/shell/ShellGrid.h"
#include "game/shell/ShellMesher.h"
#include "game/terrain/EggMeshGenerator.h"

#include <numeric>

COMPONENT_CLASS(UntouchedEgg) {
    type.Requires<EggMeshGenerator>();
    type.Requires<MeshRenderer>();
}

void UntouchedEgg::Awake() {
    const auto& egg = *gameObject.Get<EggMeshGenerator>();
    ShellGrid grid;
    grid.BuildGrid(egg.Resolution());
    std::vector<int> cells(size_t(grid.CellCount()));
    std::iota(cells.begin(), cells.end(), 0);
    gameObject.Get<MeshRenderer>()->mesh = ShellMesher{grid, egg}.BuildChunkMesh(cells, 0);
}
