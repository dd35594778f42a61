/*
 * Sells one cart through a GarageTerminal: first the cart itself at the price of tier 1, then one
 * tier after another. Prices come from CartFleetManager and the live cart is looked up by its id
 * each time, as every upgrade replaces the object. The server copies the cart's tier into _tier,
 * from which costs, texts and the upgrades left are worked out. The terminals enabled on this peer
 * are also listed by cart id, so that others can ask whether a cart has been bought.
 */
#include "game/fleet/carts/CartTerminal.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/WorkOrderSupply.h"
#include "game/devtools/PlaytestReport.h"
#include "game/fleet/carts/CartFleetManager.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/words/LocalizationManager.h"

#include <limits>

COMPONENT_CLASS(CartTerminal) {
    PRIVATE_FIELDS(terminal, cart, unlockKey, upgradeKey, maxTierKey, occupiedKey, upgradeReasonKey);
}

static PeerLocal<OrderedMap<std::string, Ref<CartTerminal>>> s_byCartId;

static int UpgradesLeft(const WorkOrderStep&) {
    return CartFleetManager::Instance() ? CartTerminal::UpgradesLeft() : -1;
}
static WorkOrderSupply s_cartUpgrades(WorkOrderVerb::UpgradeCarts, {.left = &UpgradesLeft});

CartFleetManager* CartTerminal::Fleet() {
    CartFleetManager* fleet = CartFleetManager::Instance();
    if (!fleet) LogError("[CartTerminal] no CartFleetManager in the scene");
    return fleet;
}

void CartTerminal::Awake() {
    if (!_terminal) LogError("[CartTerminal] '{}': no GarageTerminal assigned", gameObject.name);
    if (!_cart) return LogError("[CartTerminal] '{}': no cart assigned", gameObject.name);
    // The id is kept because the assigned cart is destroyed by its first upgrade.
    _cartId = _cart->CartId();
    if (_cartId.empty())
        LogError("[CartTerminal] '{}': cart '{}' has no Cart Id", gameObject.name, _cart->gameObject.name);
}

void CartTerminal::OnEnable() {
    if (_cartId.empty()) return;
    Ref<CartTerminal>& seller = (*s_byCartId)[_cartId];
    if (seller && seller != this)
        LogError("[CartTerminal] '{}' and '{}' both sell cart '{}'.", gameObject.name,
                 seller->gameObject.name, _cartId);
    // The terminal enabled last is the one that counts.
    seller = this;
}

void CartTerminal::OnDisable() {
    const Ref<CartTerminal>* seller = s_byCartId->Find(_cartId);
    // If another terminal has taken over the entry, it must stay.
    if (seller && *seller == this) s_byCartId->Erase(_cartId);
}

bool CartTerminal::IsCartPurchased(const std::string& cartId) {
    const Ref<CartTerminal>* seller = s_byCartId->Find(cartId);
    // A cart counts as bought unless a live terminal sells it and is still locked. One that nobody
    // sells is therefore free to use.
    return !seller || !*seller || !(*seller)->_terminal || (*seller)->_terminal->IsUnlocked();
}

// A cart that a saved world restored at a higher tier updates its terminal.
void CartTerminal::Update() {
    const GolfCart* cart = IsServer() ? GolfCart::Find(_cartId) : nullptr;
    if (!cart) return;
    _tier = uint8_t(cart->Tier());
    // Once nobody sits in the cart, the refusal given for that reason no longer holds.
    if (_terminal && !cart->AnySeatOccupied()) _terminal->ServerRefusalEnded(_occupiedKey);
}

void CartTerminal::OnTierChanged() {
    if (_terminal) _terminal->RefreshDisplay();
}

// Prices

int CartTerminal::GetUnlockCost(const GarageTerminal&) const {
    const CartFleetManager* fleet = Fleet();
    int price = fleet ? fleet->PriceForTier(1) : -1;
    return price < 0 ? std::numeric_limits<int>::max() : price; // more than anyone can pay
}

// Negative means that there is nothing more to buy. With three tiers on sale, a cart at tier 2
// costs the price of tier 3, and at tier 3 the question is about tier 4, which gives -1.
int CartTerminal::UpgradeCost() const {
    const CartFleetManager* fleet = Fleet();
    return fleet ? fleet->PriceForTier(_tier + 1) : -1;
}

std::string CartTerminal::StatusText(bool unlocked) const {
    if (!unlocked) return LocalizationManager::Get(_unlockKey);
    if (UpgradeCost() < 0) return LocalizationManager::Get(_maxTierKey);
    return LocalizationManager::Get(_upgradeKey, {_tier + 1});
}

void CartTerminal::Describe(std::vector<ItemAttribute>& attributes) const {
    int price = UpgradeCost();
    if (price >= 0)
        attributes.push_back(
            ItemAttribute::Plain(LocalizationManager::Get(fmt::format("Cart_AboutLevel_{}", _tier + 1))));
    // Shown when no upgrade can be bought now, since using the terminal then calls the cart home,
    // see ServerRefused. A balance equal to the price is enough to buy.
    if (price < 0 || Player::Local()->playerController->balanceCents < price)
        attributes.push_back(ItemAttribute::Plain(LocalizationManager::Get("Cart_CallHome")));
}

// Needs a CartFleetManager, which UpgradesLeft checks first. At tier 1 with prices up to tier 4,
// it finds 2, 3 and 4, stops at 5 and gives 3. A tier without a price ends the count, even if
// there are more above it.
int CartTerminal::TiersAbove() const {
    int count = 0;
    while (CartFleetManager::Instance()->PriceForTier(_tier + count + 1) >= 0) ++count;
    return count;
}

// Counts upgrades of carts already bought; only if there are none does it count those whose
// terminals aren't held back by work orders. A bought cart with 2 left beside an unbought one with
// 3 gives 2, and with neither bought it is 5. anyBought is kept apart from the sum, as bought
// carts may all be at their top tier.
int CartTerminal::UpgradesLeft() {
    if (!CartFleetManager::Instance()) return 0;
    int bought = 0, others = 0;
    bool anyBought = false;
    for (auto& [id, seller] : *s_byCartId) {
        if (!seller) continue;
        if (IsCartPurchased(id)) {
            anyBought = true;
            bought += seller->TiersAbove();
        } else if (!seller->_terminal->IsWorkOrderGated()) {
            // _terminal can't be null here, because IsCartPurchased answers true for a seller
            // without one.
            others += seller->TiersAbove();
        }
    }
    return anyBought ? bought : others;
}

// Selling

bool CartTerminal::ServerCanUpgrade(std::string& refusalKey) {
    // An empty key together with false means that there is no reason to show, as when the cart is
    // missing and only the log is told.
    refusalKey.clear();
    SERVER_ONLY(false);
    const GolfCart* cart = GolfCart::Find(_cartId);
    if (UpgradeCost() < 0)
        refusalKey = _maxTierKey;
    else if (!cart)
        LogError("[CartTerminal] '{}': no live cart '{}' to upgrade", gameObject.name, _cartId);
    else if (cart->AnySeatOccupied())
        refusalKey = _occupiedKey;
    else
        return true;
    return false;
}

void CartTerminal::ServerRefused(const std::string&, Player*) {
    SERVER_ONLY();
    constexpr float SkipDistance = 0.5f, SkipAngle = 15; // close enough to home
    GolfCart* cart = GolfCart::Find(_cartId);
    if (!cart || cart->AnySeatOccupied()) return;
    GolfCart::Pose home = cart->HomePose();
    // Either one is enough to bring it back: a cart 0.2 from home but turned by 90 degrees is
    // returned, one that is 0.2 off and turned by 10 is left.
    if (Distance(cart->transform.Position(), home.position) >= SkipDistance ||
        Angle(cart->transform.Rotation(), home.rotation) >= SkipAngle)
        cart->ServerReturnHome("recalled from its terminal");
}

void CartTerminal::ServerUnlocked() {
    SERVER_ONLY();
    if (GolfCart* cart = GolfCart::Find(_cartId)) cart->ServerPlayUpgradeFanfare();
}

void CartTerminal::ServerUpgrade() {
    SERVER_ONLY();
    GolfCart* old = GolfCart::Find(_cartId);
    CartFleetManager* fleet = Fleet();
    GolfCart* cart = old && fleet ? fleet->ServerSwapTier(old, _tier + 1, true) : nullptr;
    // ServerSwapTier returns the old cart if it has no prefab for the tier. Nothing was upgraded
    // then, so there is no fanfare and no report.
    if (!cart || cart == old) return;
    // Set here without waiting for Update, so that ServerReportPurchase already sees the new tier.
    _tier = uint8_t(cart->Tier());
    cart->ServerPlayUpgradeFanfare();
    DailyTaskManager::ServerReport(WorkOrderVerb::UpgradeCarts, 1);
}

void CartTerminal::ServerReportPurchase(bool upgrade, int cents, uint64_t buyer) {
    SERVER_ONLY();
    // _tier must already be the tier just bought: a cart "a" upgraded from 1 to 2 is reported as
    // "a_tier2".
    std::string item = upgrade ? fmt::format("{}_tier{}", _cartId, _tier.Get()) : _cartId;
    PlaytestReport::Purchased("cart", item, 1, cents, buyer);
}
