// A deposit as players see and touch it. It is dormant in the flesh or the earth until its field (DepositField) frees
// it; then it either stays where it is, or falls out and can be carried like any item.
//
// Kinds that break in place ask for strike events, which the server then raises on them:
//
//     bool WantsStrikeEvents() const override { return true; }
//     void ServerOnStruck(const Strike& strike) override { if (++_strikes == 3) Burst(); }
//
//     FreedDeposit.cpp        phases, strikes
//     FreedDeposit_Item.cpp   its value and description, and saves
#pragma once

#include "game/player/items/HeldItem.h"
#include "game/player/items/INotForHands.h"
#include "game/player/items/SwingOutcome.h"
#include "game/terrain/CarvePrimitive.h"
#include "game/words/ResourceType.h"

class DepositField;
class JiggleWobble;
struct TerrainDepositType;

class FreedDeposit : public HeldItem, public INotForHands {
    COMPONENT(FreedDeposit, HeldItem);

public:
    enum class Phase : uint8_t { Dormant, FreedStatic, FreedPhysics };

    // Written by the server
    Sync<int> DepositId{this, -1}; // in its field; -1 if it has none
    Sync<int> Units{this, 1};
    Sync<ResourceType> Resource{this, ResourceType::EggCalcifiedNodule};

    bool IsDormant() const { return _phase == Phase::Dormant; }
    DepositField* Field() const; // null if it was never in one

    // On the server
    void SetData(int depositId, Vector3 outward, int units, ResourceType resource); // before it is spawned
    void Activate(float force);                                                     // it falls out
    void ActivateStatic();                                                          // it stays where it is
    void ServerSetGrabbable(bool grabbable); // it can be pulled out of the wall by hand
    // A freed deposit that was never buried. Null if there is no template.
    static FreedDeposit* ServerSpawnLoose(const TerrainDepositType* type, Vector3 position,
                                          Quaternion rotation, Vector3 outward, float force,
                                          float unitsScale = 1);

    // A tool has struck it. Called on the tool's own peer.
    void RequestWobble(Vector3 worldHitDirection, Vector3 worldHitPoint, SwingToolKind tool);

    // Properties of the kind
    virtual bool CanBeCarried() const { return true; }
    bool MayBeTaken() const override { return !IsDormant() && CanBeCarried(); }
    bool IsStuck() const { return IsDormant() && CanBeCarried(); }
    Tips::Tip WhyNot(const PlayerItemHolder&) const override { return {IsStuck() ? "Tip_DepositStuck" : ""}; }
    virtual bool CanGrabWhileEmbedded() const { return true; }
    virtual bool WantsStrikeEvents() const { return false; }
    virtual bool OwnsHitEffects() const { return false; } // otherwise players see and hear the tool's
    virtual std::string StrikeTip() const { return ""; }  // shown to players who strike it
    // Its body, in the template's own space; called on the template.
    virtual void GetDepositShape(int depositId, std::vector<CarvePrimitive>& into) const;
    float CarvePadding() const;

    std::shared_ptr<Sprite> GetIcon() const override;
    int BaseScrapValue() const;      // at the usual price
    int ScrapValue() const override; // today

    // Until it is freed, and afterwards if it stays in place, the flesh can close over it.
    bool HeldInPlace() const override { return _phase != Phase::FreedPhysics || _awaitsHole; }
    void OnPickUp() override;
    bool SavePersisted() const override { return Super::SavePersisted() && !IsDormant(); }
    bool CanSavePersist() const override { return true; }
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

    Transform* InfoAnchor() override;
    bool ShowInfo() const override { return !IsDormant() && IsFree(); }
    std::string HoldTip() const override {
        return Super::HoldTip().empty() ? "Tip_CarryDeposit" : Super::HoldTip();
    }
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;

protected:
    struct Strike {
        Vector3 direction, point;
        SwingToolKind tool = SwingToolKind::None;
        Connection* striker = nullptr;
    };
    virtual void ServerOnFreed(Vector3 /*outward*/, float /*force*/) {}
    virtual void ServerOnStruck(const Strike&) {}

    void Awake() override;
    void OnServerStart() override;
    void OnClientStart() override;
    void StopManagerChecks(); // its field stops tracking it

private:
    void CmdWobble(Connection& sender, Vector3 worldHitDirection, Vector3 worldHitPoint, int tool);
    void RpcWobble(Vector3 worldHitDirection);
    void ServerStrike(const Strike& strike);

    Routine FallOut(float force);
    void SetPhase(Phase phase);
    void ApplyPhase();
    void OnPhaseChanged(Phase before, Phase now);
    void ApplyRestoredScale();

    // Set in content
    Ref<GameObject> infoAnchor, freedEffect;
    Sound freedSound;

    Sync<Phase> _phase{this, Phase::Dormant, &FreedDeposit::OnPhaseChanged};
    Sync<Vector3> _restoredScale{this, {}, &FreedDeposit::ApplyRestoredScale}; // zero: the template's
    Sync<bool> _grabbable{this, false, &FreedDeposit::ApplyPhase};
    Vector3 _outward;
    bool _awaitsHole = false; // on the server
    Ref<JiggleWobble> _jiggle;
};
ENUM(FreedDeposit::Phase);
