// A line in the end screen's statistics: what is measured, for each player or for the whole crew.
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
    WorkCategory category = WorkCategory::Mine; // for work
    EndStatScope scope = EndStatScope::EachPlayer;
    RECORD(EndStat);

    std::string TitleKey() const;
    bool IsMoney() const;
    bool IsShown() const; // work that earns no award is kept private

    // On the server: plain counts for days and pieces, cents for money, milliseconds for time.
    int64_t ServerValue(uint64_t playerId) const;
    std::string Format(int64_t value) const;
};
