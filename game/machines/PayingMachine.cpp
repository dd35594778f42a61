/*
 * Takes items from a trigger one at a time and keeps the books on those inside, while subclasses
 * decide what to accept and how to process it. HandleTrigger locks an item, enters it in
 * _processingItems and starts ServerProcess with the seller of that moment. The subclass must then
 * clear _accepting to let the next item in, and call ServerForget when this one is done. Badge
 * changes arrive through HandleReader, which refreshes the display and, on the server, may end the
 * batch.
 */
#include "game/machines/PayingMachine.h"

#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/ui/canvas/UiText.h"
#include "game/day/GamePause.h"
#include "game/day/NightOrder.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/CollisionEventForwarder.h"
#include "game/notices/HudWaypoints.h"
#include "game/pickups/RobotCargo.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/words/Money.h"

COMPONENT_CLASS(PayingMachine) {
    FIELDS(badgeReader, detectionTrigger, waypoint, enterStart, enterEnd, placementTweenDuration,
           conveyorInDuration, acceptDelay, displayOn, displayOff, paymentText, playerNameText);
}

// As the night saves the world, late sales are paid first, and their items come out.
static Routine FinishSales() {
    static constexpr double longest = 60;
    double latest = GameTime::Now() + longest;
    // Machines are looked up again at each check, so none is held across the wait. With no
    // machines the condition is true at once, and after 60 seconds the night goes on even if some
    // are still busy.
    co_await Until{[latest] {
        std::vector<PayingMachine*> machines = GameObject::FindAll<PayingMachine>();
        return GameTime::Now() > latest ||
               std::all_of(machines.begin(), machines.end(), [](auto* machine) { return machine->IsIdle(); });
    }};
}
static NightHook s_night(NightStep::CloseDay, "PayingMachine", &FinishSales);

// Items in the intake are checked on every physics step, as they might have to wait their turn.
void PayingMachine::OnEnable() {
    if (badgeReader) badgeReader->OnDisplayStateChanged.Add(this, [this](bool) { HandleReader(); });
    if (!detectionTrigger) return;
    detectionTrigger->OnTriggerEnterEvent.Add(this, [this](Collider& other) { HandleTrigger(other); });
    detectionTrigger->OnTriggerStayEvent.Add(this, [this](Collider& other) { HandleTrigger(other); });
}

void PayingMachine::OnDisable() {
    if (badgeReader) badgeReader->OnDisplayStateChanged.Remove(this);
    if (!detectionTrigger) return;
    detectionTrigger->OnTriggerEnterEvent.Remove(this);
    detectionTrigger->OnTriggerStayEvent.Remove(this);
}

void PayingMachine::HandleTrigger(Collider& other) {
    if (!IsServer() || _accepting || SaveManager::LoadInProgress()) return;
    if (!WorksWithoutBadge() && !(badgeReader && badgeReader->HasBadgeAuthoritative())) return;
    auto* item = other.gameObject.GetInParents<HeldItem>();
    // An item stays in the trigger after _accepting is cleared, so IsInside keeps it from being
    // taken twice. Items are tracked by net id, which is why one without an id is passed over.
    if (!item || item->holder || item->NetId() == 0 || IsInside(item->NetId())) return;
    // ServerAccepts comes last because it may act on the item: the shredder's reclaims it from its
    // thrower.
    if (RobotCargo::IsCarried(*item) || !ServerAccepts(*item)) return;
    _accepting = true;
    item->PickupLocked = true;
    _processingItems.Add(item->NetId());
    // The seller is fixed here, so pulling the badge during processing doesn't change who is paid.
    // The id is passed along as well, because the item may be gone when ServerForget needs it.
    StartRoutine(ServerProcess(item, item->NetId(), SignedInSeller()));
}

PayingMachine::Seller PayingMachine::SignedInSeller() const {
    Player* player = badgeReader ? badgeReader->SignedInPlayer() : nullptr;
    if (!player || !player->playerController) return {};
    return {player->playerController->steamId, player->playerController->steamName};
}

void PayingMachine::Hold(HeldItem& item) {
    auto* body = item.gameObject.Get<Rigidbody>();
    if (!body) return;
    body->SetVelocity({});
    body->SetKinematic(true);
    body->detectCollisions = false; // or it would push things that are waiting next to it off the belt
}

void PayingMachine::LetGo(HeldItem& item) {
    // A tween still running would go on moving the item after physics has taken over again.
    CancelTweens(item.gameObject);
    item.PickupLocked = false;
    item.RestoreInterpolation();
    auto* body = item.gameObject.Get<Rigidbody>();
    if (!body) return;
    body->detectCollisions = true;
    body->SetKinematic(false);
    body->SetVelocity({});
    body->SetAngularVelocity({});
}

// The reader shows the total of the batch, not the single payout: 300 and then 200 reads as 500.
// Payouts below 1 change nothing and show no message.
void PayingMachine::ServerAddToBatch(int payout) {
    if (payout < 1) return;
    _batchPayout = Money::Add(_batchPayout, payout);
    if (badgeReader)
        badgeReader->ServerShowTemporaryMessage(
            LocalizedSyncedString::Pack("BadgeReader_Payout",
                                        {LocalizedSyncedString::MoneyArg(_batchPayout)}),
            5, BadgeAccessResult::Granted);
}

// Has to be called for items that vanished too. An id left behind would keep the machine from
// being idle, hold up the night and leave the display on.
void PayingMachine::ServerForget(uint32_t itemNetId) {
    _processingItems.Remove(itemNetId);
    ServerTryResetPaymentDisplay();
}

// A batch ends when the seller has gone and nothing is left inside.
void PayingMachine::ServerTryResetPaymentDisplay() {
    // Either the badge or the last item can go first, so both HandleReader and ServerForget end up
    // here.
    bool hasSeller = badgeReader && badgeReader->HasBadgeAuthoritative();
    if (!hasSeller && _processingItems.Empty()) _batchPayout = 0;
}

// A loaded world brings its own things, and nobody is paid for those from the old one.
void PayingMachine::OnServerReload() {
    Super::OnServerReload();
    // Items have to be let go before the set is cleared, as it is the record of which ones were
    // locked. Ids that no longer lead to an item are skipped.
    for (uint32_t itemNetId : _processingItems) {
        NetworkIdentity* identity = NetworkServer::Find(itemNetId);
        auto* item = identity ? identity->gameObject.Get<HeldItem>() : nullptr;
        if (!item) continue;
        LetGo(*item);
        item->ServerEnsureNetworkTransform();
    }
    _accepting = false;
    _processingItems.Clear();
    _batchPayout = 0;
}

void PayingMachine::MarkWaypointDone() {
    if (waypoint) HudWaypoints::MarkDone(waypoint->Key());
}

// The display

void PayingMachine::OnClientStart() {
    // Set before HandleReader runs, so that it sees no change and OnCardStateChanged isn't called
    // a second time for the starting state.
    _cardIn = badgeReader && badgeReader->HasBadgeAuthoritative();
    OnCardStateChanged();
    OnBatchPayoutChanged();
    HandleReader();
}

void PayingMachine::HandleReader() {
    const Player* player = badgeReader ? badgeReader->SignedInPlayer() : nullptr;
    const PlayerController* seller = player ? player->playerController.Get() : nullptr;
    if (playerNameText) playerNameText->text = seller ? seller->DisplayName() : "";
    bool cardIn = badgeReader && badgeReader->HasBadgeAuthoritative();
    // The new value is stored before the call, so overrides that ask CardIn get the current state.
    if (std::exchange(_cardIn, cardIn) != cardIn) OnCardStateChanged();
    UpdateDisplay();
    if (IsServer()) ServerTryResetPaymentDisplay();
}

void PayingMachine::UpdateDisplay() {
    // After the badge is removed, the display stays on until the last item is out.
    bool on = _cardIn || !_processingItems.Empty();
    if (displayOn) displayOn->SetActive(on);
    if (displayOff) displayOff->SetActive(!on);
}

void PayingMachine::OnBatchPayoutChanged() {
    if (paymentText) paymentText->text = _batchPayout < 1 ? "" : "+" + Money::Exact(_batchPayout);
}
