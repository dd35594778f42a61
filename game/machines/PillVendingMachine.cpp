/*
 * Sells on the server and lets synced values carry the outcome to the displays. A change at the
 * badge reader leads to ServerServeBadge, which hands a newly signed-in player to
 * ServerTryDispense; that picks the slot, takes the money, lowers the stock and spawns the pill.
 * Stock and seed drive ApplyShelf, the dispensing flag and the temporary key drive ApplyStatus, so
 * each client works out shelf and text by itself.
 */
#include "game/machines/PillVendingMachine.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Rigidbody.h"
#include "game/day/NightOrder.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/tools/Pill.h"
#include "game/tools/PillVisual.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"
#include "game/words/Money.h"

DESCRIBE_RECORD(PillShelfSlot, shelfProp, shelfVisual, dispensePoint)
DESCRIBE_RECORD(PillEffectWeight, effect, weight)

static NightHook s_restock(NightStep::CloseDay, "PillVendingMachine", &PillVendingMachine::ServerRestockAll);

COMPONENT_CLASS(PillVendingMachine) {
    PRIVATE_FIELDS(badgeReader, pillTemplate, slots, effectWeights, priceCents, dispenseForce, dispenseTorque,
                   dispensingDisplayDuration, tempStatusDuration, descriptionText, statusText, dispenseSound);
    RPC(RpcDispenseFx);
}

void PillVendingMachine::Awake() {
    // Problems are only logged, and the machine carries on. Later code therefore tests several of
    // these references again.
    auto need = [&](bool there, const char* what) {
        if (!there) LogError("PillVendingMachine '{}': {}", gameObject.name, what);
    };
    need(bool(_badgeReader), "Badge Reader reference not assigned.");
    need(bool(_pillTemplate), "Pill Template reference not assigned.");
    need(bool(_statusText), "Status Text reference not assigned.");
    need(bool(_descriptionText), "Description Text reference not assigned.");
    need(!_slots.empty(), "no shelf slots configured");
    if (_badgeReader)
        _badgeReader->OnDisplayStateChanged.Add(this, [this](bool) {
            if (IsServer()) ServerServeBadge();
        });
}

// The stock

void PillVendingMachine::ServerRestockAll() {
    SERVER_ONLY();
    for (PillVendingMachine* machine : GameObject::FindAll<PillVendingMachine>()) machine->ServerRestock();
}

// A new seed comes with the new stock, so the shelf can look different after each refill.
void PillVendingMachine::ServerRestock() {
    _stock = int(_slots.size());
    _variantSeed = int(Dice().Bits());
}

// The sold pill looks like the one that leaves the shelf.
int PillVendingMachine::VariantOf(size_t slot) const {
    auto* visual = _pillTemplate ? _pillTemplate->gameObject.GetInChildren<PillVisual>(true) : nullptr;
    if (!visual || visual->VariantCount() < 1) return 0;
    // Depends only on the synced seed and the slot, so server and clients agree without sending a
    // variant for each pill. The mask clears the sign bit, which keeps the remainder from being
    // negative. With seed 0, slot 0 and four variants, 19349663 % 4 gives variant 3.
    uint32_t mixed = uint32_t(_variantSeed) * 73856093u ^ uint32_t(slot + 1) * 19349663u;
    return int(mixed & INT32_MAX) % visual->VariantCount();
}

PillEffect PillVendingMachine::RollEffect() const {
    float share = Dice().Value();
    // Without a pick the pill still gets an effect, so a sale that has already been paid for goes
    // through.
    if (const PillEffectWeight* picked =
            PickByWeight(_effectWeights, share, std::mem_fn(&PillEffectWeight::weight)))
        return picked->effect;
    LogError("PillVendingMachine '{}': rolled against an empty Effect Table, using Placebo", gameObject.name);
    return PillEffect::Placebo;
}

// Selling

// A badge buys one pill. For the next one it has to be inserted again.
void PillVendingMachine::ServerServeBadge() {
    Player* player = _badgeReader->SignedInPlayer();
    // The reader can report changes while the same badge stays in, and those must not charge
    // again. Removing the badge makes the player null, which resets this. It is set before the
    // attempt, so a refused buyer has to insert the badge again too.
    if (_lastServed == player) return;
    _lastServed = player;
    if (player && player->playerController) ServerTryDispense(*player->playerController);
}

void PillVendingMachine::ServerTryDispense(PlayerController& buyer) {
    auto show = [&](std::string message, BadgeAccessResult result) {
        _badgeReader->ServerShowTemporaryMessage(std::move(message), 5, result);
    };
    // No temporary status is needed here, as ApplyStatus already shows sold out at a stock of 0.
    if (_stock < 1) return show("Vending_Pill_SoldOut", BadgeAccessResult::Denied);
    // Slots are emptied from the front: with 12 slots, a stock of 12 gives slot 0 and a stock of 9
    // gives slot 3.
    size_t slot = _slots.size() - size_t(_stock.Get());
    // Checked before the debit, so nobody pays for a pill that cannot come out.
    if (!_pillTemplate || !_slots[slot].dispensePoint) {
        LogError("PillVendingMachine '{}': slot {} cannot dispense, it has no {}", gameObject.name, slot,
                 _pillTemplate ? "Dispense Point" : "Pill Template");
        return ServerRefuse("Vending_Pill_OutOfService");
    }
    if (!FinanceManager::Debit(buyer.steamId, _priceCents, buyer.steamName, "Reason_Vending_Pill"))
        return ServerRefuse("Vending_Pill_InsufficientFunds");
    show(LocalizedSyncedString::Pack("BadgeReader_Charge", {LocalizedSyncedString::MoneyArg(_priceCents)}),
         BadgeAccessResult::Granted);
    _stock -= 1;
    ServerSpawnPill(slot);
    // The earlier routine is stopped first, or its end could clear the flag while the new pill's
    // message is still due.
    _showDispensing.Stop();
    _showDispensing = StartRoutine(ShowDispensing());
}

// The same key goes to two displays with their own times: 5 seconds on the reader,
// _tempStatusDuration on the machine.
void PillVendingMachine::ServerRefuse(const std::string& key) {
    _badgeReader->ServerShowTemporaryMessage(key, 5, BadgeAccessResult::Denied);
    _showTempStatus.Stop();
    _showTempStatus = StartRoutine(ShowTempStatus(key));
}

Routine PillVendingMachine::ShowDispensing() {
    Meanwhile dispensing{_dispensing, true};
    co_await Seconds{double(_dispensingDisplayDuration)};
}

// The key is taken by value because the routine outlives the call, and a reference could dangle
// after the first wait.
Routine PillVendingMachine::ShowTempStatus(std::string key) {
    Meanwhile status{_tempStatusKey, std::move(key)};
    co_await Seconds{double(_tempStatusDuration)};
}

void PillVendingMachine::ServerSpawnPill(size_t slot) {
    const Transform& point = _slots[slot].dispensePoint->transform;
    GameObject& object = Instantiate(_pillTemplate->gameObject, point.Position(), point.Rotation());
    Pill& pill = *object.Get<Pill>();
    // Effect and variant are set before Spawn, so the pill doesn't enter the network without them.
    pill.ServerSetEffect(RollEffect());
    pill.ServerSetVariant(VariantOf(slot));
    NetworkServer::Spawn(object);
    if (auto* body = object.Get<Rigidbody>()) {
        body->AddForce(point.Forward() * _dispenseForce, ForceMode::Impulse);
        body->AddTorque(point.Right() * _dispenseTorque, ForceMode::Impulse);
    }
    Send<&PillVendingMachine::RpcDispenseFx>();
}

// The effect is rolled as for a sale, but the look is random, since no shelf slot has to match it.
void PillVendingMachine::ServerConfigureFreePill(Pill& pill) {
    SERVER_ONLY();
    pill.ServerSetEffect(RollEffect());
    if (auto* visual = pill.gameObject.GetInChildren<PillVisual>(true))
        pill.ServerSetVariant(Dice().Int(0, visual->VariantCount()));
}

// Effects and sounds

void PillVendingMachine::RpcDispenseFx() { SoundFX::PlayAt(_dispenseSound, transform.Position()); }

void PillVendingMachine::OnClientStart() {
    if (_descriptionText) _descriptionText->SetKey("Vending_Pill_Description");
    LocalizationManager::LanguageChanged().Add(this, [this] { ApplyStatus(); });
    ApplyShelf();
}

void PillVendingMachine::ApplyShelf() {
    for (size_t i = 0; i < _slots.size(); ++i) {
        // The same order as in ServerTryDispense: with 12 slots and a stock of 11, slot 0 gives 11
        // and is empty, slot 1 gives 12 and is filled.
        bool filled = i + size_t(_stock.Get()) >= _slots.size();
        if (_slots[i].shelfProp) _slots[i].shelfProp->SetActive(filled);
        // Runs for a change of stock as well as of seed, so the looks come out right whichever
        // arrives first.
        if (_slots[i].shelfVisual && filled) _slots[i].shelfVisual->Show(VariantOf(i));
    }
    ApplyStatus();
}

// The order is the priority. A refusal hides everything else, and after the last pill the
// dispensing text is shown before sold out.
void PillVendingMachine::ApplyStatus() {
    if (!_statusText) return;
    if (!_tempStatusKey->empty()) return _statusText->SetKey(_tempStatusKey);
    if (_dispensing) return _statusText->SetKey("Vending_Pill_Dispensing");
    if (_stock < 1) return _statusText->SetKey("Vending_Pill_SoldOut");
    _statusText->SetKey("Vending_Pill_InsertCard", {Money::Exact(_priceCents)});
}
