// Numbers that the facility's terminals agree on.
#pragma once

#include "engine/data/Format.h"

namespace LabLore {
constexpr int Facility = 12;
constexpr int CurrentTeam = 162342;
constexpr int PreviousTeam = 162294, PreviousTeamDays = 31;
constexpr int UnaccountedEmployee = 3; // of the previous team

inline std::string Team(int number) { return FormatValue(number, "N0"); } // 162,342
}
