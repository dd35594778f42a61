// What is buried in the egg's flesh, from the flesh's point of view: the flesh reports its changes to it, and leaves
// the pockets open. A component beside the EggTerrain. Points are in the flesh's local space.
#pragma once

#include "engine/objects/Routine.h"
#include "game/terrain/CarvePrimitive.h"

#include <optional>
#include <vector>

class EggTerrain;

class EggContents {
public:
    virtual ~EggContents() = default;
    virtual Routine InitializeRoutine(EggTerrain& terrain) = 0;

    // After the flesh has changed around a point, or anywhere if there is none
    virtual void OnTerraformApplied(Vector3 localPoint, float editRadius, bool immediate) = 0;
    virtual void CheckAllDeposits() = 0;
    virtual void RecheckExposedAsync() = 0;

    virtual std::optional<Vector3>
    ExposedAt(int depositId) const = 0; // in world space; empty while it is hidden
    virtual bool Dislodge(int depositId) = 0;
    virtual void OnDepositCollected(int depositId) = 0;

    // For joiners and saves: positions in the list of all deposits
    virtual std::vector<int> GetRemovedDepositIndices() const = 0;
    virtual void MarkDepositsRemoved(const std::vector<int>& indices) = 0;
    virtual void ResetDepositStates() = 0;

    // The pockets that healing must leave open, within a sphere; a radius of 0 means all
    virtual std::vector<CarvePrimitive> PocketsNear(Vector3 localCentre, float localRadius) const = 0;
};
