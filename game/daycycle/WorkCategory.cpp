#include "game/daycycle/WorkCategory.h"

DESCRIBE_ENUM(WorkCategory, Mine, PeelShell, DepositBucket, Shred, Scaffold, Bolt, Detonate, RepairBot,
              UpgradeBot, Sedate, Drive, Ragdoll, Puzzler, ArcadePlay, Gamble, Basket, SplitShell)
