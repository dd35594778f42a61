#include "game/machines/MachineIntake.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/deposits/FreedDeposit.h"
#include "game/facility/BadgeReader.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/IDepositable.h"
#include "game/player/items/PlayerItemHolder.h"

#include <algorithm>

COMPONENT_CLASS(MachineIntake) { FIELDS(belt, exit, reader, shreds, noBadgeTip); }

bool MachineIntake::Buys(const HeldItem* item) const {
    return shreds ? item && item->Shreddable() && dynamic_cast<const FreedDeposit*>(item)
                  : dynamic_cast<const IDepositable*>(item) != nullptr;
}

bool MachineIntake::IsNear(const Player& player) const {
    constexpr float FromFeet = 3;
    return Distance(player.WorldPosition(), belt->transform.Position()) <= FromFeet;
}

bool MachineIntake::IsAtExit(const Player& player) const {
    Vector3 feet = player.WorldPosition();
    return exit && Distance(feet, exit->transform.Position()) < Distance(feet, belt->transform.Position());
}

bool MachineIntake::HoldsSomething() const {
    constexpr float OnBelt = 0.6f;
    return std::ranges::any_of(GameObject::FindAll<HeldItem>(), [this](const HeldItem* item) {
        return !item->holder && Buys(item) &&
               Distance(item->transform.Position(), belt->transform.Position()) < OnBelt;
    });
}

// Who drops something there without a badge would wait in vain.
void MachineIntake::Update() {
    constexpr float Pause = 0.5f;
    _looksAgainIn -= Time::Delta();
    if (_looksAgainIn > 0) return;
    _looksAgainIn = Pause;
    const Player* player = Player::Local();
    if (player && !reader->HasBadge() && IsNear(*player) && HoldsSomething())
        Tips::Explain(noBadgeTip, 30, 3);
}

bool MachineIntake::CanInteract(PlayerItemHolder& holder) {
    return Buys(holder.CurrentItem()) && reader->HasBadge() && IsNear(*holder.GetPlayer());
}

const char* MachineIntake::WhyNot(const PlayerItemHolder& holder) const {
    if (!Buys(holder.CurrentItem())) return "";
    if (IsAtExit(*holder.GetPlayer())) return "Info_WayOut";
    return reader->HasBadge() ? "Info_OutOfReach" : noBadgeTip.c_str();
}

void MachineIntake::Interact(PlayerItemHolder& holder) {
    constexpr float Clearance = 0.2f;
    holder.PutDown(belt->transform.Position() + Vector3::Up() * Clearance);
}
