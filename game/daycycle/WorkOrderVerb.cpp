#include "game/daycycle/WorkOrderVerb.h"

#include "game/words/LocalizedFormat.h"
#include "game/words/Money.h"

#include <fmt/core.h>

DESCRIBE_ENUM(WorkOrderVerb, PeelShell, DepositValue, DepositBuckets, ShredItems, PlaceScaffold, TightenBolts,
              Drive, Detonate, Ragdoll, ArcadeAsteroidsScore, ArcadeSnakeScore, SlotWin, WheelMultiplier,
              BuyItem, UnlockGarage, FindYolk, ShredDeposits, ShredValue, BuyRobots, SedateCreature,
              UpgradeBots, ScanDeposits, UpgradeScanner, BurstArterySacks, FindDeposits, MineLayer,
              UpgradeCarts, BreachLayer, ScaffoldHeight)

bool WorkOrderVerbs::ScalesWithCrew(WorkOrderVerb verb) {
    using enum WorkOrderVerb;
    switch (verb) {
    case PeelShell:
    case DepositValue:
    case DepositBuckets:
    case ShredItems:
    case PlaceScaffold:
    case TightenBolts:
    case Drive:
    case Detonate:
    case ShredDeposits:
    case ShredValue:
    case ScanDeposits:
    case BurstArterySacks:
    case FindDeposits:
    case MineLayer: return true;
    default: return false;
    }
}

bool WorkOrderVerbs::TakesResource(WorkOrderVerb verb) {
    using enum WorkOrderVerb;
    switch (verb) {
    case DepositValue:
    case DepositBuckets:
    case ShredDeposits:
    case ShredValue:
    case ScanDeposits:
    case FindDeposits:
    case MineLayer:
    case BreachLayer: return true;
    default: return false;
    }
}

bool WorkOrderVerbs::IsPeak(WorkOrderVerb verb) {
    using enum WorkOrderVerb;
    switch (verb) {
    case ArcadeAsteroidsScore:
    case ArcadeSnakeScore:
    case SlotWin:
    case WheelMultiplier:
    case ScaffoldHeight: return true;
    default: return false;
    }
}

std::string WorkOrderVerbs::Format(WorkOrderVerb verb, int value) {
    using enum WorkOrderVerb;
    switch (verb) {
    case DepositValue:
    case SlotWin:
    case ShredValue: return Money::Rounded(value);
    case Drive:
    case ScaffoldHeight: return LocalizedFormat::Meters(float(value), "N0");
    case WheelMultiplier: return fmt::format("{}x", value);
    default: return fmt::format("{}", value);
    }
}
