#include "game/economy/PlayerAccount.h"

DESCRIBE_RECORD(PlayerAccount, steamId, displayName, balance, totalIncome, totalExpenses, key, room)
DESCRIBE_RECORD(FinanceSaveData, accounts, globalShopSpending)
