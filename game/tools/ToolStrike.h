// Where a tool's strike lands, and what it does there. The tool's own peer decides it; the work itself goes to the
// server as requests.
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

// Who would have to be so much nearer, in metres, is told to step closer: at once, or as soon as he has struck in
// vain for so many seconds since he did some work.
constexpr float AStep = 2;
constexpr double InVain = 2.5;

// The nearest thing along the player's view, or along a ray; never the tool itself or its holder.
bool TryGetAimHit(const HeldItem& tool, float radius, float range, RaycastHit& hit);
bool TryCastHit(Ray ray, float radius, float range, const HeldItem& self, const Player* ignored,
                RaycastHit& hit);

// What is alive there, or runs about right beside it.
IStrikeable* CreatureAt(const RaycastHit& hit);

// What runs about under the cross or just beside it; and a blow at that, which may have run on meanwhile.
Collider* FindQuarry(const HeldItem& tool, float range);
bool TryHitQuarry(const HeldItem& tool, const Collider& quarry, float range, RaycastHit& hit);

// What is struck stirs or breaks, whatever work the tool does there. Gives the deposit that was struck, if any.
FreedDeposit* ReactToContact(const RaycastHit& hit, SwingToolKind kind);

// Knocks a deposit out of the wall; false for one that does not lie in one.
bool RequestDislodge(const FreedDeposit* deposit);
bool RequestDislodge(const RaycastHit& hit);

// A pick frees deposits, splits shell, or digs what it can break. The prediction does nothing.
SwingOutcome PickWork(const RaycastHit& hit, float hitThreshold, Types breakable, float digStrength,
                      float digRadius);
SwingOutcome PredictPickWork(const RaycastHit& hit, Types breakable, bool peels, float digRadius);

// A blade only digs; without types to break, whatever it meets.
SwingOutcome BladeWork(const RaycastHit& hit, Types breakable, float digStrength, float digRadius);
SwingOutcome PredictBladeWork(const RaycastHit& hit, Types breakable, float digRadius);

// Not each one, since they come quickly. Whoever stands in the way is the reason before all others.
void ExplainVainBlow(const RaycastHit& hit, const std::string& tip, float again = 15);

ImpactSurface ResolveImpactSurface(const RaycastHit& hit, SwingOutcome outcome);
}
