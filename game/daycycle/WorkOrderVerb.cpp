#include "game/daycycle/WorkOrderVerb.h"

DESCRIBE_ENUM(WorkOrderVerb, PeelShell, DepositValue, DepositBuckets, ShredItems, PlaceScaffold, TightenBolts,
              Drive, Detonate, Ragdoll, ArcadeAsteroidsScore, ArcadeSnakeScore, SlotWin, WheelMultiplier,
              BuyItem, UnlockGarage, FindYolk, ShredDeposits, ShredValue, BuyRobots, SedateCreature,
              UpgradeBots, ScanDeposits, UpgradeScanner, BurstArterySacks, FindDeposits, MineLayer,
              UpgradeCarts, BreachLayer, ScaffoldHeight)
