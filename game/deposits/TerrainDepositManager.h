// What lies buried in the egg. Nothing does yet: no scene has this component.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "game/terrain/CarvePrimitive.h"

#include <vector>

class EggTerrain;

class TerrainDepositManager : public Component {
    COMPONENT(TerrainDepositManager, Component);

public:
    static constexpr int IdOffset = 1000000; // the first deposit's id; pickups have lower ones

    Routine InitializeRoutine(EggTerrain& terrain);

    // After the flesh changed around a point; without one, anywhere.
    void OnTerraformApplied(Vector3 localPoint, float editRadius, bool immediate);
    void CheckAllDeposits();
    void RecheckExposedAsync();

    bool IsDepositExposed(int depositId) const;
    bool Dislodge(int depositId);
    std::vector<int> GetRemovedDepositIndices() const;
    void MarkDepositsRemoved(const std::vector<int>& indices);
    void ResetDepositStates();

    // The pockets that healing must leave open, within a sphere; a radius of 0 means all.
    std::vector<CarvePrimitive> PocketsNear(Vector3 localCentre, float localRadius) const;
};
