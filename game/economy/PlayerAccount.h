// A player's money, and the record of all accounts in a save.
#pragma once

#include "engine/data/Type.h"

struct PlayerAccount {
    uint64_t steamId = 0; // of the player, see PlayerController
    std::string displayName;
    int balance = 0;
    int totalIncome = 0, totalExpenses = 0; // transfers count towards neither
    std::optional<std::string> key; // whose it is, see PlayerProof; unset: anyone's, until somebody claims it
    std::optional<int> room;        // where the player lived last, and left their things
    RECORD(PlayerAccount);
};

struct FinanceSaveData {
    std::vector<PlayerAccount> accounts;
    int globalShopSpending = 0;
    RECORD(FinanceSaveData);
};
