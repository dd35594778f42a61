// Which keypads have been opened, in a saved world.
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/puzzles/Keypad.h"
#include "game/save/SavePart.h"
#include "game/save/SavedObjects.h"

#include <algorithm>

DESCRIBE_RECORD(KeypadSaveData, keypadId, unlocked)
DESCRIBE_RECORD(AllKeypadsSaveData, keypads)

AllKeypadsSaveData Keypad::CollectSaveData() {
    AllKeypadsSaveData data;
    for (const Keypad* keypad : SavedObjects<Keypad>())
        if (!keypad->saveId.empty())
            data.keypads.push_back({.keypadId = keypad->saveId, .unlocked = keypad->_unlocked});
    return data;
}

void Keypad::ApplySaveData(const AllKeypadsSaveData* data) {
    if (!NetworkServer::IsActive()) return LogWarning("[Keypad] ApplySaveData with no server running");
    auto isUnlocked = [data](const std::string& id) {
        return data && !id.empty() &&
               std::any_of(data->keypads.begin(), data->keypads.end(),
                           [&](const KeypadSaveData& each) { return each.unlocked && each.keypadId == id; });
    };
    for (Keypad* keypad : GameObject::FindAll<Keypad>()) keypad->ServerRestore(isUnlocked(keypad->saveId));
}

static std::optional<AllKeypadsSaveData> CaptureKeypads() { return Keypad::CollectSaveData(); }
static SavePart s_keypads(SaveMember::keypads, &CaptureKeypads, &Keypad::ApplySaveData);
