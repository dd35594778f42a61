// The terrain that deposits are buried in, as their field sees it. Points are in the terrain's local space.
#pragma once

#include "game/terrain/CarvePrimitive.h"

#include <vector>

class Random;
class Transform;
struct TerrainDepositType;

class IDepositHost {
public:
    virtual Transform& HostTransform() = 0;
    virtual bool IsReplaying() const = 0; // it is restoring an earlier state

    // Where deposits can be. The depth is in the host's own units.
    virtual Vector3 RandomPoint(Random& random, int region) = 0;
    virtual bool CandidateAllowed(const TerrainDepositType& type, Vector3 local, float& depth) = 0;
    virtual bool IsSolidUntouched(Vector3 local) = 0;
    virtual bool PlacementSafe(const TerrainDepositType& type, float depth, float boundRadius) = 0;

    virtual bool IsAir(Vector3 local) = 0;        // at the moment
    virtual Vector3 OutwardAt(Vector3 local) = 0; // the direction in which a deposit there comes out
    // On the server, for all peers
    virtual void ServerCarve(const std::vector<CarvePrimitive>& shape, float weight) = 0;
    virtual void ServerTellCollected(int depositId) = 0;

protected:
    ~IDepositHost() = default;
};
