// What a saved world keeps of the egg's deposits, which is the list of those that are gone, and what work orders need
// to know about them
#include "engine/objects/GameObject.h"
#include "game/daycycle/WorkOrderSupply.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/deposits/YolkSpecimen.h"
#include "game/facility/QuartersRoom.h"
#include "game/save/SavePart.h"

namespace {
std::optional<std::vector<int>> Capture() {
    const auto* egg = GameObject::Find<TerrainDepositManager>();
    return egg ? std::optional(egg->GetRemovedDepositIndices()) : std::nullopt;
}
void Restore(const std::vector<int>* removed) {
    auto* egg = GameObject::Find<TerrainDepositManager>();
    if (egg && removed) egg->MarkDepositsRemoved(*removed);
}
SavePart s_removed(SaveMember::removedDepositIndices, &Capture, &Restore);

int Left(ResourceType resource) {
    const auto* egg = GameObject::Find<TerrainDepositManager>();
    if (!egg || !egg->IsInitialized()) return -1;
    int loose = 0;
    for (const FreedDeposit* deposit : GameObject::FindAll<FreedDeposit>()) {
        bool isLockedIn = !deposit->holder && QuartersRoom::WayOutOfDeserted(deposit->transform.Position());
        loose += !deposit->IsDormant() && deposit->Resource == resource && !isLockedIn;
    }
    return egg->CountInReach(resource) + loose;
}
int SacksLeft(const WorkOrderStep&) { return Left(ResourceType::EggArterySack); }
int LeftToShred(const WorkOrderStep& step) { return step.resource ? Left(*step.resource) : -1; }
// There is plating all around the yolk, so anyone who sees the yolk has got through it.
int PlatingOpened(const WorkOrderStep& step) {
    return step.resource == ResourceType::EggContainmentPlating && GameObject::Find<YolkSpecimen>();
}
WorkOrderSupply s_sacks(WorkOrderVerb::BurstArterySacks, {.left = &SacksLeft});
WorkOrderSupply s_shred(WorkOrderVerb::ShredDeposits, {.left = &LeftToShred});
WorkOrderSupply s_breach(WorkOrderVerb::BreachLayer, {.owned = &PlatingOpened});
}
