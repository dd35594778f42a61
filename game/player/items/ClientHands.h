// Checks whether a client's player can reach or strike what a command refers to. A modified program can send any
// command at any time, so every command that takes a hand or a tool checks first:
//
//     if (!ClientHands::Reach(sender, transform.Position())) return;
//     if (!ClientHands::Strike(sender, {SwingToolKind::Hammer}, nail)) return;
//
// Honest players must never notice, so both make generous allowance for what the server hasn't heard yet. The host's
// own client isn't restricted, nor is anyone else once the host has unlocked the developer commands.
#pragma once

#include "engine/math/Vector.h"
#include "engine/net/ClientAllowance.h"
#include "game/player/items/SwingOutcome.h"

#include <initializer_list>

class Connection;
class HeldItem;

namespace ClientHands {
constexpr float Arm = 4; // metres; farther than any hand or swung tool reaches

bool Reach(const Connection& client, Vector3 place, float range = Arm);

// The same with one of these tools, which the player must be carrying.
bool Strike(const Connection& client, std::initializer_list<SwingToolKind> tools, Vector3 place);

// The one that they strike with. Null if they carry none.
const HeldItem* FindTool(const Connection& client, std::initializer_list<SwingToolKind> tools);

// The time that clients' players have for whatever they report about their tools. Each use takes as many seconds as it
// does by hand. What was done while the line was silent arrives at once, so some can be saved up.
struct WorkTime : ClientAllowance {
    explicit WorkTime(double most = 40) : ClientAllowance(1, most) {}
};
}
