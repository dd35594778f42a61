// Where a tool's strike lands, and what it does there. The tool's own peer decides; the work itself is requested from
// the server.
#pragma once

#include "engine/physics/Physics.h"
#include "game/player/items/SwingOutcome.h"
#include "game/terrain/IDiggableTerrain.h"
#include "game/tools/HitEffectProfileSet.h"

class FreedDeposit;
class HeldItem;
class IStrikeable;
class Player;

namespace ToolStrike {
using Types = IDiggableTerrain::Types;

// Players who are up to this many metres too far away are told to step closer: at once, or, if they have just done
// some work, after striking in vain for this many seconds.
constexpr float AStep = 2;
constexpr double InVain = 2.5;

// The nearest thing along the player's view, or along a ray, ignoring the tool itself and its holder.
bool TryGetAimHit(const HeldItem& tool, float radius, float range, RaycastHit& hit);
bool TryCastHit(Ray ray, float radius, float range, const HeldItem& self, const Player* ignored,
                RaycastHit& hit);

// A living thing that was hit, or a fast one right next to the hit.
IStrikeable* CreatureAt(const RaycastHit& hit);

// A fast creature under the crosshair or right next to it; and a blow at it, even if it has moved on in the meantime.
Collider* FindQuarry(const HeldItem& tool, float range);
bool TryHitQuarry(const HeldItem& tool, const Collider& quarry, float range, RaycastHit& hit);

// Makes the thing that was struck react or break, whatever work the tool does there. Returns the deposit that was
// struck, if any.
FreedDeposit* ReactToContact(const RaycastHit& hit, SwingToolKind kind);

// Knocks a deposit out of the wall; false if it isn't in one.
bool RequestDislodge(const FreedDeposit* deposit);
bool RequestDislodge(const RaycastHit& hit);

// A pick frees deposits, splits shell, or digs what it can break. The prediction changes nothing.
SwingOutcome PickWork(const RaycastHit& hit, float hitThreshold, Types breakable, float digStrength,
                      float digRadius);
SwingOutcome PredictPickWork(const RaycastHit& hit, Types breakable, bool peels, float digRadius);

// A blade only digs; without types to break, it digs everything.
SwingOutcome BladeWork(const RaycastHit& hit, Types breakable, float digStrength, float digRadius);
SwingOutcome PredictBladeWork(const RaycastHit& hit, Types breakable, float digRadius);

// Not every time, as blows follow quickly. If somebody is in the way, that is the reason given.
void ExplainVainBlow(const RaycastHit& hit, const std::string& tip, float again = 15);

// Once all orders are done, nobody wants to dig any more.
bool IsHunt();

ImpactSurface ResolveImpactSurface(const RaycastHit& hit, SwingOutcome outcome);
}
