// Scaffolds in a saved world: the crew's own, and rolling towers, each identified by its id.
#include "engine/base/Log.h"
#include "engine/base/OrderedSet.h"
#include "engine/objects/GameObject.h"
#include "game/save/SavePart.h"
#include "game/scaffold/PushableScaffold.h"
#include "game/scaffold/ScaffoldManager.h"

namespace {
// Without a manager the result is empty, which differs from a scaffold without pieces.
std::optional<ScaffoldSaveData> Capture() {
    if (const ScaffoldManager* scaffold = ScaffoldManager::Instance()) return scaffold->GetSaveData();
    return {};
}
// Leaves the scaffold as it is when there is no data or no manager.
void Restore(const ScaffoldSaveData* data) {
    ScaffoldManager* scaffold = ScaffoldManager::Instance();
    if (data && scaffold) scaffold->LoadFromSnapshot(*data);
}

struct AllPushableScaffoldsSaveData {
    std::vector<PushableScaffoldSaveData> scaffolds;
    RECORD(AllPushableScaffoldsSaveData);
};
DESCRIBE_RECORD(AllPushableScaffoldsSaveData, scaffolds)

std::optional<AllPushableScaffoldsSaveData> CaptureTowers() {
    AllPushableScaffoldsSaveData all;
    // Towers are found again by id alone, so each id may be stored once: the first tower with it
    // is kept, and later ones are logged and left out, as are those without an id.
    OrderedSet<std::string> ids;
    for (const PushableScaffold* tower : PushableScaffold::All())
        if (tower->ScaffoldId().empty())
            LogWarning("[SaveManager] pushable scaffold '{}' has no Scaffold Id", tower->gameObject.name);
        else if (!ids.Add(tower->ScaffoldId()))
            LogError("[SaveManager] duplicate scaffold id {} on {}", tower->ScaffoldId(),
                     tower->gameObject.name);
        else
            all.scaffolds.push_back(tower->GetSaveData());
    // No part at all rather than an empty list, if no tower could be stored.
    if (all.scaffolds.empty()) return {};
    return all;
}
// Applies each entry to the tower in the scene with the same id. Towers without an entry aren't
// touched, and entries without a tower are logged and skipped.
void RestoreTowers(const AllPushableScaffoldsSaveData* all) {
    if (!all) return;
    for (const PushableScaffoldSaveData& data : all->scaffolds) {
        auto tower =
            std::ranges::find(PushableScaffold::All(), data.scaffoldId, &PushableScaffold::ScaffoldId);
        if (tower == PushableScaffold::All().end())
            LogWarning("[SaveManager] no pushable scaffold with id '{}' in scene", data.scaffoldId);
        else
            (*tower)->ServerApplySaveData(data);
    }
}

// Each object ties a member of the save to its pair of functions.
SavePart s_scaffold(SaveMember::scaffold, &Capture, &Restore);
SavePart s_towers(SaveMember::pushableScaffolds, &CaptureTowers, &RestoreTowers);
}
