#include "game/menus/ending/EndStat.h"

#include "engine/data/Format.h"
#include "game/daycycle/DreamEggLedger.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/daycycle/SpeedrunTimer.h"
#include "game/economy/FinanceManager.h"
#include "game/save/SaveManager.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

#include <cfloat>
#include <climits>

DESCRIBE_ENUM(EndStatKind, DaysWorked, MoneyEarned, MoneySpent, Productivity, Work, DreamEggs, TotalTime)
DESCRIBE_ENUM(EndStatScope, Team, EachPlayer)
DESCRIBE_RECORD(EndStat, kind, category, scope)

std::string EndStat::TitleKey() const {
    if (kind == EndStatKind::MoneyEarned && scope == EndStatScope::Team) return "Shift_TotalEarnings";
    constexpr const char* kinds[] = {"DaysWorked", "MoneyEarned", "MoneySpent", "Productivity",
                                     "Work",       "DreamEggs",   "TotalTime"};
    constexpr const char* work[WorkCategories::Count] = {
        "Mine",     "PeelShell",  "DepositBucket", "Shred",  "Scaffold",  "Bolt",
        "Detonate", "RepairBot",  "UpgradeBot",    "Sedate", "Drive",     "Ragdoll",
        "Puzzler",  "ArcadePlay", "Gamble",        "Basket", "SplitShell"};
    return kind == EndStatKind::Work ? fmt::format("EndStat_Work_{}", work[int(category)])
                                     : fmt::format("EndStat_{}", kinds[int(kind)]);
}

bool EndStat::IsMoney() const {
    return kind == EndStatKind::MoneyEarned || kind == EndStatKind::MoneySpent ||
           (kind == EndStatKind::Work && category == WorkCategory::Gamble);
}

bool EndStat::IsShown() const {
    return kind != EndStatKind::Work || WorkCategories::AwardThreshold(category) < FLT_MAX;
}

int64_t EndStat::ServerValue(uint64_t playerId) const {
    const ShiftSummaryManager* shifts = ShiftSummaryManager::Instance();
    const DreamEggLedger* dreams = DreamEggLedger::Instance();
    const SpeedrunTimer* timer = SpeedrunTimer::Instance();
    const PlayerAccount* account = FinanceManager::GetAccount(playerId);
    switch (kind) {
    case EndStatKind::DaysWorked: return SaveManager::Instance() ? SaveManager::Today() + 1 : 0;
    case EndStatKind::MoneyEarned: return account ? account->totalIncome : 0;
    case EndStatKind::MoneySpent: return account ? account->totalExpenses : 0;
    case EndStatKind::Productivity:
        return shifts ? ShiftStatistics::Productivity(shifts->GetLifetimeWork(playerId)) : 0;
    case EndStatKind::Work:
        return shifts ? int64_t(std::nearbyint(shifts->GetLifetimeWork(playerId)[size_t(category)])) : 0;
    case EndStatKind::DreamEggs: return dreams ? dreams->LifetimeFor(playerId) : 0;
    case EndStatKind::TotalTime: return timer ? int64_t(timer->Elapsed() * 1000) : 0;
    }
    return 0;
}

std::string EndStat::Format(int64_t value) const {
    if (kind == EndStatKind::TotalTime) return SpeedrunTimer::Format((double(value) + 0.5) / 1000);
    if (IsMoney()) return Money::Rounded(int(std::clamp<int64_t>(value, INT_MIN, INT_MAX)));
    return FormatValue(value, "N0", LocalizationManager::CurrentCulture());
}
