#include "game/deposits/TerrainDepositManager.h"

#include "engine/base/Log.h"

COMPONENT_CLASS(TerrainDepositManager) {}

Routine TerrainDepositManager::InitializeRoutine(EggTerrain&) {
    NOT_BUILT("deposits in the egg");
    co_return;
}
void TerrainDepositManager::OnTerraformApplied(Vector3, float, bool) {}
void TerrainDepositManager::CheckAllDeposits() {}
void TerrainDepositManager::RecheckExposedAsync() {}
bool TerrainDepositManager::IsDepositExposed(int) const { return false; }
bool TerrainDepositManager::Dislodge(int) { return false; }
std::vector<int> TerrainDepositManager::GetRemovedDepositIndices() const { return {}; }
void TerrainDepositManager::MarkDepositsRemoved(const std::vector<int>&) {}
void TerrainDepositManager::ResetDepositStates() {}
std::vector<CarvePrimitive> TerrainDepositManager::PocketsNear(Vector3, float) const { return {}; }
