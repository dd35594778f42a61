// Keeps the machines from fighting over things. Robots, drones and carts claim what they are heading for, and skip what
// another has claimed:
//
//     if (!RobotCargo::TryClaim(bucket, *this)) return;
//     ...
//     RobotCargo::Release(bucket, *this);
//
// It also knows who carries what, which buckets were left to be hauled, and which things nothing can reach. Only the
// server changes any of this. A destroyed thing is neither claimed nor carried, and doesn't claim or carry.
#pragma once

class Component;

namespace RobotCargo {

bool TryClaim(const Component& target, const Component& claimant); // true for its own claims too
void ForceClaim(const Component& target, const Component& claimant);
bool IsClaimed(const Component& target);
bool IsClaimedByOther(const Component& target, const Component& claimant);
const Component* ClaimantOf(const Component& target); // null if nobody claims it
void Release(const Component& target, const Component& claimant);
void ReleaseAll(const Component& claimant); // what it claims and what it carries

void SetCarried(const Component& target, const Component& carrier);
void ClearCarried(const Component& target, const Component& carrier);
bool IsCarried(const Component& target);

// A bucket that a robot can't fill any further.
void MarkAbandoned(const Component& target);
bool IsAbandoned(const Component& target);
void ClearAbandoned(const Component& target);

// For good: no robot tries again.
void MarkGivenUp(const Component& target);
bool IsGivenUp(const Component& target);

void Prune(); // forgets destroyed things
}
