// The crew's carts.
#pragma once

#include <string>
#include <vector>

class Collider;
class Player;

namespace GolfCart { // there are no carts yet
inline bool AnyOverlapping(const Collider&) { return false; }
inline void ServerClearFrom(const Collider&, const std::string& /*reason*/) {}
}
