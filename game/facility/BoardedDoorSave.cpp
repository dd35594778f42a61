// How far boarded-up doors are open, in a saved world.
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/facility/BoardedDoor.h"
#include "game/facility/SwingDoor.h"
#include "game/save/SavePart.h"
#include "game/save/SavedObjects.h"

#include <algorithm>

DESCRIBE_RECORD(BoardedDoorSaveData, doorId, nailHits)
DESCRIBE_RECORD(AllBoardedDoorsSaveData, doors)

AllBoardedDoorsSaveData BoardedDoor::CollectSaveData() {
    AllBoardedDoorsSaveData data;
    for (const BoardedDoor* door : SavedObjects<BoardedDoor>()) {
        if (door->saveId.empty()) continue;
        BoardedDoorSaveData& record = data.doors.emplace_back(BoardedDoorSaveData{door->saveId, {}});
        for (size_t i = 0; i < door->_nails.size(); ++i) record.nailHits.push_back(door->Hits(int(i)));
    }
    return data;
}

void BoardedDoor::ApplySaveData(const AllBoardedDoorsSaveData* data) {
    SERVER_ONLY();
    for (BoardedDoor* door : GameObject::FindAll<BoardedDoor>()) {
        const std::vector<int32_t>* hits = nullptr;
        if (data && !door->saveId.empty())
            for (const BoardedDoorSaveData& record : data->doors)
                if (record.doorId == door->saveId) hits = &record.nailHits;
        door->ServerRestore(hits);
    }
}

void BoardedDoor::ServerRestore(const std::vector<int32_t>* hits) {
    if (hits && hits->size() != _nails.size())
        LogWarning("[BoardedDoor] '{}': save has {} nails, scene has {}", gameObject.name, hits->size(),
                   _nails.size());
    _nailHits.Clear();
    for (size_t i = 0; i < _nails.size(); ++i)
        _nailHits.Add(uint8_t(hits && i < hits->size() ? Clamp((*hits)[i], 0, hitsPerNail) : 0));
    if (door && door->IsOpen() && !IsCleared() && !door->ServerClose())
        LogWarning("[BoardedDoor] '{}' reboarded by load but couldn't close, doorway occupied",
                   gameObject.name);
}

static std::optional<AllBoardedDoorsSaveData> Capture() { return BoardedDoor::CollectSaveData(); }
static SavePart s_boardedDoors(SaveMember::boardedDoors, &Capture, &BoardedDoor::ApplySaveData);
