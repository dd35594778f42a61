// The egg in a saved world: its flesh as the difference from the untouched one, and its shell as a log that is
// replayed.
#include "engine/objects/GameObject.h"
#include "game/save/SaveManager.h"
#include "game/save/SavePart.h"
#include "game/shell/EggSaveData.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrain.h"

namespace {
constexpr int TerrainFormat = 1;
constexpr int BudgetMs = 33;     // of a frame, for the shell
constexpr int UnitsOfAChunk = 8; // a chunk of flesh takes as long as this many shell operations

// Both captures are taken here, while the objects are at hand; the returned function only turns
// them into save data, so it can run later. If either object is missing, nothing is captured.
SavePart::Later<EggSaveData> Capture() {
    auto* terrain = GameObject::Find<EggTerrain>();
    auto* shell = GameObject::Find<EggShellManager>();
    if (!terrain || !shell) return nullptr;
    return [flesh = terrain->CaptureSaveData(), shell = shell->CaptureSaveData()] {
        // The log needs a variable of its own, as CreateSave takes it by reference and renumbers
        // it.
        std::optional<EggShellSaveData> log = shell();
        return EggSaveData::CreateSave(flesh(), log);
    };
}

Routine RestoreTerrain(EggTerrain& terrain, EggTerrainSaveData data, SavePart::Progress progress) {
    // A newer snapshot is reported and skipped, not read, and the terrain stays as it is.
    if (data.formatVersion > TerrainFormat) {
        SaveManager::ReportLoss(fmt::format("[SaveManager] terrain format {} newer than supported {}",
                                            data.formatVersion, TerrainFormat));
        co_return;
    }
    bool restored = false;
    co_await terrain.RestoreSnapshotAsync(data.snapshot, progress, &restored);
    if (!restored) SaveManager::ReportLoss("[SaveManager] the egg's flesh could not be restored");
}

Routine Restore(std::shared_ptr<const EggSaveData> data, SavePart::Progress progress) {
    auto* terrain = GameObject::Find<EggTerrain>();
    auto* shell = GameObject::Find<EggShellManager>();
    EggShellSaveData shellData = data && data->shell ? *data->shell : EggShellSaveData();
    EggTerrainSaveData terrainData = data && data->terrain ? *data->terrain : EggTerrainSaveData();

    auto shellUnits = float(shellData.operations.size());
    // The weights share out one progress bar: 300 operations and 25 chunks weigh 300 + 200 = 500,
    // so the shell fills it up to 0.6 and the flesh does the rest.
    auto terrainUnits = float(terrainData.snapshot.chunkIndices.size() * UnitsOfAChunk);
    float total = shellUnits + terrainUnits;
    // With nothing to restore, the division would be 0 by 0.
    float shellPortion = total < 1 ? 0.5f : shellUnits / total;
    if (shell) {
        shell->ApplyScars(shellData.scarCells, shellData.scarLevels);
        co_await shell->ReplayOperationsAsync(shellData.operations, BudgetMs,
                                              [=](float done) { progress(shellPortion * done); });
    }
    // terrainData is empty by default, so the save itself is asked; without flesh in it the
    // terrain is left alone.
    if (terrain && data && data->terrain)
        co_await RestoreTerrain(*terrain, terrainData,
                                [=](float done) { progress(shellPortion + (1 - shellPortion) * done); });
}

SavePart s_egg(SaveMember::egg, &Capture, &Restore);
}
