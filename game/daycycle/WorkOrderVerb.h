// What a work order can ask for. The comments say what one unit is.
#pragma once

#include "engine/data/Type.h"

#include <string>

enum class WorkOrderVerb : int32_t {
    PeelShell,            // a piece of shell
    DepositValue,         // a cent that the deposit machine pays
    DepositBuckets,       // a bucket that was full enough
    ShredItems,           // an item
    PlaceScaffold,        // a piece
    TightenBolts,         // a bolt
    Drive,                // a metre
    Detonate,             // an explosion
    Ragdoll,              // a fall
    ArcadeAsteroidsScore, // the score; for these two, the best one reached counts
    ArcadeSnakeScore,     // the score
    SlotWin,              // cents won in one spin
    WheelMultiplier,      // of a winning spin
    BuyItem,              // an item; its subject is the item's name
    UnlockGarage,         // a terminal; its subject is the terminal's id
    FindYolk,             // a strike on the yolk
    ShredDeposits,        // a deposit, of its resource
    ShredValue,           // a cent that the shredder pays
    BuyRobots,            // a robot; its subject is "Collector" or "Drone"
    SedateCreature,       // a warning that was dealt with
    UpgradeBots,          // a level
    ScanDeposits,         // a deposit that a scan showed for the first time
    UpgradeScanner,       // an upgrade
    BurstArterySacks,     // a sac
    FindDeposits,         // a deposit that was dug out
    MineLayer,            // a dig, of the layer's resources
    UpgradeCarts,         // an upgrade
    BreachLayer,          // a dig through a layer
    ScaffoldHeight        // metres: the highest one
};
ENUM(WorkOrderVerb);

namespace WorkOrderVerbs {
bool ScalesWithCrew(WorkOrderVerb verb);
bool TakesResource(WorkOrderVerb verb);
bool IsPeak(WorkOrderVerb verb);                   // the best value reached counts, not the sum
std::string Format(WorkOrderVerb verb, int value); // a target or progress, as players read it
}
