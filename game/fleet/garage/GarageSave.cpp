// What saved worlds keep of garage terminals.
#include "game/fleet/garage/GarageTerminal.h"
#include "game/save/SavePart.h"
#include "game/save/SavedObjects.h"

namespace {
struct AllGarageTerminals {
    std::vector<GarageTerminalSaveData> terminals;
    RECORD(AllGarageTerminals);
};
DESCRIBE_RECORD(AllGarageTerminals, terminals)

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

static SavePart s_garageTerminals(SaveMember::garageTerminals, &CaptureTerminals, &RestoreTerminals);
