// What saved worlds keep of whiteboards and garage terminals. Each is known by its id.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/facility/WhiteboardSync.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/save/SavePart.h"
#include "game/save/SavedObjects.h"

namespace {
struct AllWhiteboards {
    std::vector<WhiteboardSaveData> boards;
    RECORD(AllWhiteboards);
};
struct AllGarageTerminals {
    std::vector<GarageTerminalSaveData> terminals;
    RECORD(AllGarageTerminals);
};
DESCRIBE_RECORD(AllWhiteboards, boards)
DESCRIBE_RECORD(AllGarageTerminals, terminals)

template <class Device, class Record>
void Hand(const Record& record, const std::string& id, const std::string& (Device::*idOf)() const) {
    for (Device* device : GameObject::FindAll<Device>())
        if ((device->*idOf)() == id) return device->LoadSaveData(record);
    LogWarning("[SaveManager] save has '{}', the scene doesn't", id);
}

std::optional<AllWhiteboards> CaptureBoards() {
    AllWhiteboards all;
    for (const WhiteboardSync* board : SavedObjects<WhiteboardSync>())
        all.boards.push_back(board->GetSaveData());
    return all;
}
void RestoreBoards(const AllWhiteboards* all) {
    if (!all) return;
    for (const WhiteboardSaveData& data : all->boards)
        Hand(data, data.whiteboardId, &WhiteboardSync::WhiteboardId);
}

std::optional<AllGarageTerminals> CaptureTerminals() {
    AllGarageTerminals all;
    for (const GarageTerminal* terminal : SavedObjects<GarageTerminal>())
        all.terminals.push_back(terminal->GetSaveData());
    return all;
}
void RestoreTerminals(const AllGarageTerminals* all) {
    if (!all) return;
    for (const GarageTerminalSaveData& data : all->terminals)
        Hand(data, data.terminalId, &GarageTerminal::TerminalId);
}
}

static SavePart s_whiteboards(SaveMember::whiteboards, &CaptureBoards, &RestoreBoards);
static SavePart s_garageTerminals(SaveMember::garageTerminals, &CaptureTerminals, &RestoreTerminals);
