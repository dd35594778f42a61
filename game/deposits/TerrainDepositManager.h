// Everything buried in the egg. Belongs on the object with the egg's flesh.
#pragma once

#include "engine/objects/Component.h"
#include "game/deposits/DepositField.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/terrain/EggContents.h"

class TerrainDepositManager : public Component, public EggContents, private IDepositHost {
    COMPONENT(TerrainDepositManager, Component);

public:
    static constexpr int IdOffset = ResourcePickupManager::FirstDepositId;

    struct SpecialDeposit {
        enum class PlacementMode { EggCenter, LocalPosition };

        std::shared_ptr<TerrainDepositType> type;
        PlacementMode placement = PlacementMode::EggCenter;
        Vector3 localPosition;
        float scale = 1;
        RECORD(SpecialDeposit);
    };

    DepositField::Settings settings;
    std::vector<std::shared_ptr<TerrainDepositType>> depositTypes;
    std::vector<SpecialDeposit> specialDeposits; // with fixed places

    Routine InitializeRoutine(EggTerrain& terrain) override;
    bool IsInitialized() const { return _initialized; }
    const std::vector<Deposit>& Deposits() const { return _field.Deposits(); }
    const DepositField::Types& DepositTypes() const;
    const TerrainDepositType& KindOf(const Deposit& deposit) const {
        return *DepositTypes()[size_t(deposit.typeIndex)];
    }
    Vector3 ToWorld(const Deposit& deposit) const;
    int CountInReach(ResourceType resource) const; // still buried, within reach for work orders

    // How far scans have revealed a deposit to this player, 0 to 1. The scanner sets the function, which takes the
    // deposit's position in the list; without it, nothing is revealed.
    std::function<float(int index)> revealStrength;
    float RevealStrength01(const Deposit& deposit) const {
        return revealStrength ? revealStrength(deposit.id - IdOffset) : 0;
    }

    void OnTerraformApplied(Vector3 localPoint, float editRadius, bool immediate) override;
    void CheckAllDeposits() override { _field.CheckAllDeposits(); }
    void RecheckExposedAsync() override { _field.RecheckExposed(); }

    std::optional<Vector3> ExposedAt(int depositId) const override { return _field.ExposedAt(depositId); }
    bool Dislodge(int depositId) override { return _field.Dislodge(depositId); }
    void OnDepositCollected(int depositId) override { _field.OnDepositCollected(depositId); }
    std::vector<int> GetRemovedDepositIndices() const override { return _field.GetRemovedDepositIndices(); }
    void MarkDepositsRemoved(const std::vector<int>& indices) override {
        _field.MarkDepositsRemoved(indices);
    }
    void ResetDepositStates() override { _field.ResetDepositStates(); }

    std::vector<CarvePrimitive> PocketsNear(Vector3 localCentre, float localRadius) const override {
        return _field.PocketsNear(localCentre, localRadius);
    }

protected:
    void Update() override { _field.Update(); }

private:
    Transform& HostTransform() override { return transform; }
    bool IsReplaying() const override;
    Vector3 RandomPoint(Random& random, int region) override;
    bool CandidateAllowed(const TerrainDepositType& type, Vector3 local, float& depth) override;
    bool IsSolidUntouched(Vector3 local) override;
    bool PlacementSafe(const TerrainDepositType& type, float depth, float boundRadius) override;
    bool IsAir(Vector3 local) override;
    Vector3 OutwardAt(Vector3 local) override { return local.Normalized(); }
    void ServerCarve(const std::vector<CarvePrimitive>& shape, float weight) override;
    void ServerTellCollected(int depositId) override;

    void Generate();

    DepositField _field{*this, IdOffset, "TerrainDepositManager"};
    Ref<EggTerrain> _terrain;
    bool _initialized = false;
};
