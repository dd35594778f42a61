// A line of the end screen's statistics: what is measured, of each player or of the whole crew.
#pragma once

#include "engine/data/Type.h"
#include "game/day/WorkCategory.h"

#include <string>

enum class EndStatKind : int32_t {
    DaysWorked,
    MoneyEarned,
    MoneySpent,
    Productivity,
    Work,
    DreamEggs,
    TotalTime
};
enum class EndStatScope : int32_t { Team, EachPlayer };
ENUM(EndStatKind);
ENUM(EndStatScope);

struct EndStat {
    EndStatKind kind = EndStatKind::Work;
    WorkCategory category = WorkCategory::Mine; // of work
    EndStatScope scope = EndStatScope::EachPlayer;
    RECORD(EndStat);

    std::string TitleKey() const;
    bool IsMoney() const;
    bool IsShown() const; // work that earns no award is nobody's business

    // On the server: days and pieces as they are, money in cents, time in milliseconds.
    int64_t ServerValue(uint64_t playerId) const;
    std::string Format(int64_t value) const;
};
