// What makes some garage terminals more than a door with a price.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class GarageTerminal;
class Player;
struct ItemAttribute;

class IUnlockPriceProvider {
public:
    virtual ~IUnlockPriceProvider() = default;
    virtual int GetUnlockCost(const GarageTerminal& terminal) const = 0; // cents
};

// Continues selling after the unlock. All but the first four run on the server.
class ITerminalUpgrade {
public:
    virtual ~ITerminalUpgrade() = default;
    virtual int UpgradeCost() const = 0; // cents for the next one; negative if none is left
    virtual std::string UpgradeReasonKey() const = 0;
    virtual std::string StatusText(bool unlocked) const = 0; // in the player's language
    virtual void Describe(std::vector<ItemAttribute>& attributes) const = 0; // what a badge does here now
    virtual bool ServerCanUpgrade(std::string& refusalKey) = 0;
    virtual void ServerRefused(const std::string& refusalKey, Player* player) = 0;
    virtual void ServerUpgrade() = 0;
    virtual void ServerUnlocked() = 0;
    virtual void ServerReportPurchase(bool upgrade, int cents, uint64_t buyer) = 0;
};
