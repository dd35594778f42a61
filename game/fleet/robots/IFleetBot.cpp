#include "game/fleet/robots/IFleetBot.h"

#include "game/fleet/garage/GarageTerminal.h"

DESCRIBE_ENUM(BotType, Collector, Drone)

bool IFleetBot::IsPurchased() const { return !PurchaseTerminal() || PurchaseTerminal()->IsUnlocked(); }
