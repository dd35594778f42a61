/*
 * Turns one use of the machine into either a sign-in or a sale: the badge reader gets its turn
 * first, and once a badge is in, goods from the hand are set down on the belt. Buys decides what
 * counts as goods, for using the machine as well as for the refusals and tips. Separately, Update
 * looks around belt and exit twice a second on behalf of the local player, and explains what lies
 * there without touching it.
 */
#include "game/machines/MachineIntake.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/deposits/FreedDeposit.h"
#include "game/facility/BadgeReader.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/IDepositable.h"
#include "game/player/items/PlayerItemHolder.h"

#include <algorithm>

COMPONENT_CLASS(MachineIntake) { FIELDS(belt, exit, reader, shreds, noBadgeTip, wantsTip); }

static PeerLocal<Event<const HeldItem&, bool&>> s_isToBeShredded;
Event<const HeldItem&, bool&>& MachineIntake::IsToBeShredded() { return *s_isToBeShredded; }

// A null item, as from an empty hand, gives false either way: the cast of null is null, and the
// shredder tests for it before asking Shreddable.
bool MachineIntake::Buys(const HeldItem* item) const {
    if (!shreds) return dynamic_cast<const IDepositable*>(item) != nullptr;
    if (!item || !item->Shreddable()) return false;
    bool isWanted = dynamic_cast<const FreedDeposit*>(item) != nullptr;
    // The answer goes in as false, so a shreddable thing that is no freed deposit is refused
    // unless a listener sets it.
    if (!isWanted) IsToBeShredded().Raise(*item, isWanted);
    return isWanted;
}

bool MachineIntake::IsNear(const PlayerItemHolder& holder) const {
    constexpr float FromFeet = 3;
    return Distance(holder.GetPlayer()->WorldPosition(), belt->transform.Position()) <= FromFeet;
}

bool MachineIntake::IsExitMeant(const PlayerItemHolder& holder) const {
    Vector3 place = holder.Aim().LooksAt();
    return exit && Distance(place, exit->transform.Position()) < Distance(place, belt->transform.Position());
}

bool MachineIntake::WantsBadgeOf(const PlayerItemHolder& holder) const {
    return !reader->HasBadge() && reader->CanInteract(holder);
}

std::string MachineIntake::PromptKey() const {
    return reader->HasBadge() ? Interactable::PromptKey() : "Prompt_BadgeIn";
}

bool MachineIntake::CanInteract(PlayerItemHolder& holder) {
    return WantsBadgeOf(holder) || (Buys(holder.CurrentItem()) && reader->HasBadge() && IsNear(holder));
}

// The way out comes first, so someone aiming wanted goods at the exit hears about that even while
// no badge is in.
Tips::Tip MachineIntake::WhyNot(const PlayerItemHolder& holder) const {
    bool isWanted = Buys(holder.CurrentItem());
    if (isWanted && IsExitMeant(holder)) return {"Info_WayOut"};
    if (!reader->HasBadge()) return reader->WhyNot(holder); // the badge is elsewhere
    return {isWanted ? "Info_OutOfReach" : wantsTip};
}

// Players who put something down there, and wait, are told why nothing happens.
void MachineIntake::Update() {
    constexpr float Interval = 0.5f, Again = 20;
    const Player* player = Player::Local();
    // Noted before the timer can return, or something held briefly between two checks would be
    // missed.
    if (HeldItem* item = player ? player->GetItemHolder()->CurrentItem() : nullptr) _lastHeld = item;
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = Interval;
    if (reader->HasBadge())
        Tips::Withdraw(noBadgeTip);
    else if (LiesAt(belt, true))
        Tips::Explain(noBadgeTip, Again, 0);
    if (LiesAt(exit, true)) Tips::Explain("Info_WayOut", Again, 0);
    // LiesAt reports unwanted things only if they were held last, so clearing _lastHeld keeps this
    // tip from repeating until something is held again.
    if (!shreds && LiesAt(belt, false)) {
        Tips::Explain(wantsTip);
        _lastHeld = nullptr;
    }
}

// Something that the machine buys, or something that the player has just put there, which others could have forgotten
// too.
bool MachineIntake::LiesAt(const Ref<GameObject>& place, bool isGoods) const {
    constexpr float Beside = 3, Around = 0.7f;
    static const uint32_t items = Layers::Mask({"Items"});
    const Player* player = Player::Local();
    if (!place || !player || Distance(player->WorldPosition(), place->transform.Position()) > Beside)
        return false;
    Collider* found[16];
    size_t count = Physics::OverlapSphere(place->transform.Position(), Around, found, items);
    return std::ranges::any_of(std::span(found, count), [&](const Collider* each) {
        const auto* item = each->gameObject.GetInParents<HeldItem>();
        const auto* filled = dynamic_cast<const IDepositable*>(item);
        // Goods count whoever left them there. Containers must have something in them, as an empty
        // one has nothing to sell.
        return item && Buys(item) == isGoods && (isGoods || item == _lastHeld) && item->IsFree() &&
               (!filled || filled->GetGoods().units > 0);
    });
}

// On top of whatever waits there: two things in one place would throw each other off the belt.
Vector3 MachineIntake::PlaceFor(const HeldItem& item) const {
    constexpr float Clearance = 0.2f, Step = 0.1f, Highest = 1;
    static const uint32_t items = Layers::Mask({"Items"});
    const Bounds room = item.gameObject.GetInChildren<Collider>()->GetBounds();
    // The overlap box is placed by its middle, but the item by its origin, so isTaken adds the
    // offset between them.
    const Vector3 toMiddle = room.Center() - item.transform.Position();
    auto isTaken = [&](Vector3 place) {
        Collider* found[16];
        size_t count = Physics::OverlapBox(place + toMiddle, room.Size() / 2, {}, found, items);
        return std::ranges::any_of(std::span(found, count), [&](const Collider* each) {
            return each->gameObject.GetInParents<HeldItem>() != &item;
        });
    };
    Vector3 place = belt->transform.Position() + Vector3::Up() * Clearance;
    // If 0.2 and 0.3 above the belt are taken, the item goes to 0.4. After climbing about 1 the
    // search ends, and the last place is used even if it is taken.
    for (float height = 0; height < Highest && isTaken(place); height += Step) place.y += Step;
    return place;
}

// First the player's badge, then the goods.
void MachineIntake::Interact(PlayerItemHolder& holder) {
    // One use does one thing, so the goods need a second one. Below, the hand must not be empty;
    // CanInteract ensures that through Buys.
    if (WantsBadgeOf(holder)) return reader->Interact(holder);
    holder.PutDown(PlaceFor(*holder.CurrentItem()));
    if (!shreds && reader->SignedInPlayer() != holder.GetPlayer()) Tips::Show("Tip_DepositPayout");
}
