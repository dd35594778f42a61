#include "game/economy/FinanceManager.h"
#include "game/save/SavePart.h"

static std::optional<FinanceSaveData> Capture() {
    if (const FinanceManager* finance = FinanceManager::Instance()) return finance->GetSaveData();
    return {};
}
static void Restore(const FinanceSaveData* data) {
    if (FinanceManager* finance = FinanceManager::Instance(); finance && data) finance->LoadSaveData(*data);
}
static SavePart s_finance(SaveMember::finance, &Capture, &Restore);
