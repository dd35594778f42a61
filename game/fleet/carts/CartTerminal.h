// Sells a cart at its garage terminal, then upgrades, up to the best. The cart itself is always looked up by its id, as
// each upgrade replaces it.
//
// A player whose badge can't buy anything calls the cart home.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/fleet/garage/GarageTerminalPlugins.h"

class CartFleetManager;
class GolfCart;

class CartTerminal : public NetworkComponent, public IUnlockPriceProvider, public ITerminalUpgrade {
    COMPONENT(CartTerminal, NetworkComponent);

public:
    static bool IsCartPurchased(const std::string& cartId); // even one that nobody sells
    static int UpgradesLeft(); // of the carts that were bought; if none were, of the others

    int GetUnlockCost(const GarageTerminal& terminal) const override;
    int UpgradeCost() const override;
    std::string UpgradeReasonKey() const override { return _upgradeReasonKey; }
    std::string StatusText(bool unlocked) const override;
    void Describe(std::vector<ItemAttribute>& attributes) const override;
    bool ServerCanUpgrade(std::string& refusalKey) override;
    void ServerRefused(const std::string& refusalKey, Player* player) override;
    void ServerUpgrade() override;
    void ServerUnlocked() override;
    void ServerReportPurchase(bool upgrade, int cents, uint64_t buyer) override;

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    static CartFleetManager* Fleet();
    int TiersAbove() const;
    void OnTierChanged();

    // Set in the scene
    Ref<GarageTerminal> _terminal;
    Ref<GolfCart> _cart;
    std::string _unlockKey = "Cart_Unlock", _upgradeKey = "Cart_UpgradeTo", _maxTierKey = "Cart_MaxTier",
                _occupiedKey = "Cart_Occupied", _upgradeReasonKey = "Reason_Cart_Upgrade";

    Sync<uint8_t> _tier{this, 1, &CartTerminal::OnTierChanged};
    std::string _cartId;
};
