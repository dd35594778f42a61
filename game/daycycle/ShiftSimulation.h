// Makes up the results of a shift, to test their screen without working for a day. The developers' command "shift"
// shows them: "exceed", "fail", "busy", "solo" or "empty". Nobody is paid for it.
#pragma once

#include "game/daycycle/ShiftSummaryData.h"

#include <string_view>

class Random;

ShiftSummaryData SimulateShift(std::string_view mode, int day, Random& dice);
