// The scaffold in a saved world.
#include "game/save/SavePart.h"
#include "game/scaffold/ScaffoldManager.h"

static std::optional<ScaffoldSaveData> Capture() {
    if (const ScaffoldManager* scaffold = ScaffoldManager::Instance()) return scaffold->GetSaveData();
    return {};
}
static void Restore(const ScaffoldSaveData* data) {
    ScaffoldManager* scaffold = ScaffoldManager::Instance();
    if (data && scaffold) scaffold->LoadFromSnapshot(*data);
}
static SavePart s_scaffold(SaveMember::scaffold, &Capture, &Restore);
