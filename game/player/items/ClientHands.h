// Whether a client's player has at hand what a command is about. A modified program can send any command at any time,
// so each one that takes a hand or a tool asks first:
//
//     if (!ClientHands::Reach(sender, transform.Position())) return;
//     if (!ClientHands::Strike(sender, {SwingToolKind::Hammer}, nail)) return;
//
// Honest players must never notice, so both allow generously for what the server hasn't heard yet. Nothing holds the
// host's own client, or anyone once the host has unlocked the developers' commands.
#pragma once

#include "engine/math/Vector.h"
#include "game/player/items/SwingOutcome.h"

#include <initializer_list>

class Connection;

namespace ClientHands {
constexpr float Arm = 4; // metres: farther than any hand reaches, or any tool that it swings

bool Reach(const Connection& client, Vector3 place, float range = Arm);

// The same with one of these tools, which the player carries.
bool Strike(const Connection& client, std::initializer_list<SwingToolKind> tools, Vector3 place);
}
