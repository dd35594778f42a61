#include "game/machines/MachineIntake.h"

#include "engine/objects/GameObject.h"
#include "game/deposits/FreedDeposit.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/items/IDepositable.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(MachineIntake) { FIELDS(belt, reader, shreds, noBadgeTip, wantsTip); }

bool MachineIntake::Buys(const HeldItem* item) const {
    return shreds ? item && item->Shreddable() && dynamic_cast<const FreedDeposit*>(item)
                  : dynamic_cast<const IDepositable*>(item) != nullptr;
}

bool MachineIntake::IsNear(const PlayerItemHolder& holder) const {
    constexpr float FromFeet = 3;
    return Distance(holder.GetPlayer()->WorldPosition(), belt->transform.Position()) <= FromFeet;
}

bool MachineIntake::CanInteract(PlayerItemHolder& holder) {
    return Buys(holder.CurrentItem()) && reader->HasBadge() && IsNear(holder);
}

const char* MachineIntake::WhyNot(const PlayerItemHolder& holder) const {
    if (!reader->HasBadge()) return noBadgeTip.c_str();
    return Buys(holder.CurrentItem()) ? "Info_OutOfReach" : wantsTip.c_str();
}

void MachineIntake::Interact(PlayerItemHolder& holder) {
    constexpr float Clearance = 0.2f;
    holder.PutDown(belt->transform.Position() + Vector3::Up() * Clearance);
}
