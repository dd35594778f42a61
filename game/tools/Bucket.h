// Carries what players have mined to the deposit machine: one resource at a time, up to `maxUnits`. Its holder aims
// at loose pieces, and they fly in.
//
//     Bucket.cpp        filling and emptying
//     Bucket_Shows.cpp  contents, displays and prompts
#pragma once

#include "engine/objects/Listed.h"
#include "game/notices/Tips.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/IDepositable.h"

class Material;
class Mesh;
class MeshRenderer;
class ParticleSystem;
class ResourcePickup;

// What a resource looks like in a bucket.
struct BucketContents {
    ResourceType type = ResourceType::Unknown;
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Material> material;
    Color color; // of the crumbs that jump when something falls in
    RECORD(BucketContents);
};

class Bucket : public HeldItem, public IDepositable, public Listed<Bucket> {
    COMPONENT(Bucket, HeldItem);

public:
    const std::optional<ResourceType>& LockedType() const { return _lockedType; } // empty: it takes any
    int CurrentUnits() const { return _units; }
    bool IsFull() const { return _units >= maxUnits; }
    float Fill() const { return maxUnits < 1 ? 0 : Clamp01(float(_units) / float(maxUnits)); }

    // On the server
    bool ServerCollectPickup(int pickupId);
    void ServerSpendUnits(int units);         // with anything left, it takes no other resource
    double SecondsSincePlayerHeld() const;    // infinite if nobody ever has
    DepositedGoods GetGoods() const override; // for the deposit machine, which then empties it
    void OnMachineProcess() override;
    std::string EnterFlapState() const override { return "Bucket_Enter"; }
    float EnterFlapStateDelay() const override { return 0.45f; }
    std::string ExitFlapState() const override { return "Bucket_Exit"; }

    bool MovedWithoutHolding() const override { return true; }
    ItemPose ComputeHold(const HoldContext& context) override;
    Vector3 ModifyDropVelocity(Vector3 velocity) const override;
    bool HasActionTarget() const override { return FindBestPickup(collectRange).pickup; }
    HoverOutlineTarget* GetActionPreview() const override;
    std::shared_ptr<Sprite> GetIcon() const override;
    void GetItemAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

    void OnPickUp() override { _shownFill = Fill(); }
    void OnUseStart() override;
    void OnUseHeld() override { OnUseStart(); }

protected:
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    struct Aim {
        ResourcePickup* pickup = nullptr;
        bool seesOthers = false; // some contain another resource than the bucket
    };
    Aim FindBestPickup(float range) const;
    Tips::Tip WhyNothing() const;

    void CmdCollect(Connection& sender, int pickupId);
    void RpcAnimateCollect(int pickupId, int units, ResourceType type);
    void RpcSpendEffect(ResourceType type);

    void FlyIn(ResourcePickup* pickup, int units, ResourceType type);
    void Arrive(const Ref<GameObject>& piece, ResourceType type);
    void PlayCollectEffect(ResourceType type);
    void SwitchLayer();
    void ShowContents();
    void ShowFill();
    const BucketContents* LookOf(ResourceType type) const;
    void AddContentsRows(std::vector<ItemAttribute>& attributes) const;

    // Set in content
    int maxUnits = 10;
    float collectRange = 3.5f, collectProximity = 1.5f, collectCooldown = 0.25f;
    float tweenDuration = 0.5f, tweenArcHeight = 1.5f; // for a piece flying in
    Ref<GameObject> itemPoint;                         // where pieces fly to
    std::vector<BucketContents> contents;
    Ref<MeshRenderer> fillLayer;
    Vector3 emptyPosition, fullPosition, emptyScale{1, 0.01f, 1}, fullScale{1, 1, 1}; // for the contents
    float fillLerpSpeed = 5;
    std::vector<std::shared_ptr<Sprite>> fillIcons; // from empty upwards, without the full one
    Ref<ParticleSystem> collectParticles;

    Sync<std::optional<ResourceType>> _lockedType{this, &Bucket::ShowContents};
    Sync<int> _units{this};

    // Pieces that are counted, but not shown in it yet.
    struct Incoming {
        Ref<GameObject> piece;
        int units = 0;
    };
    std::vector<Incoming> _incoming;
    float _shownFill = 0;
    float _cooldownLeft = 0;
    std::optional<double> _lastPlayerHeldAt;
    bool _isOnRobot = false;
};
