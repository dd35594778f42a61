// What robots and carts carry.
#pragma once

class HeldItem;

namespace RobotCargo {
inline bool IsCarried(const HeldItem&) { return false; } // there are no robots yet
}
