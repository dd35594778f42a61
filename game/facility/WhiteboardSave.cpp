// Whiteboards in saved worlds.
#include "game/facility/WhiteboardSync.h"
#include "game/save/SavePart.h"
#include "game/save/SavedObjects.h"

namespace {
struct AllWhiteboards {
    std::vector<WhiteboardSaveData> boards;
    RECORD(AllWhiteboards);
};
DESCRIBE_RECORD(AllWhiteboards, boards)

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
}

static SavePart s_whiteboards(SaveMember::whiteboards, &CaptureBoards, &RestoreBoards);
