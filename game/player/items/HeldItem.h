// Anything that players carry: tools, buckets, deposits, pills. It is free, in somebody's hands, or in a pocket.
//
// A free item is moved by one peer: whoever dropped it until it rests, then the host. While it is held, every peer
// poses it for itself, in front of its own copy of the holder.
//
//     class Lantern : public HeldItem {
//         COMPONENT(Lantern, HeldItem);
//     protected:
//         void OnUseStart() override { Toggle(); } // on the holder's own peer
//         void OnDrop() override { ... }           // on every peer
//     };
//
//     HeldItem.cpp            picked up, pocketed, dropped, worn out
//     HeldItem_Pose.cpp       how it is held: lag, and distance to walls
//     HeldItem_Authority.cpp  who moves it while it is free
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"
#include "engine/objects/Event.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/effects/Spring.h"
#include "game/player/items/HoldContext.h"
#include "game/player/items/HoldHand.h"
#include "game/player/items/IWorldInfo.h"
#include "game/player/items/SwingOutcome.h"

#include <map>
#include <optional>

class Behaviour;
class Collider;
class HoverOutlineTarget;
class NetworkTransform;
class Player;
class PlayerItemHolder;
class Rigidbody;
struct RaycastHit;
struct Sprite;

class HeldItem : public NetworkComponent, public IWorldInfo, public IShopDescribable {
    COMPONENT(HeldItem, NetworkComponent);

public:
    using SaveData = std::map<std::string, std::string>;

    // What it is
    std::string itemNameKey;
    std::shared_ptr<Sprite> icon; // null: the shop item's
    virtual std::shared_ptr<Sprite> GetIcon() const { return icon; }
    int scrapValue = 0; // in cents; the shredder refuses negative ones
    std::vector<Color> shredColors{{0.77f, 0.77f, 0.77f}};
    virtual int ScrapValue() const { return scrapValue; }
    virtual std::vector<Color> ShredColors() const { return shredColors; }
    bool Shreddable() const { return scrapValue >= 0; }
    void MakeWorthless() { _isWorthless = true, scrapValue = 0; } // it was free

    // Where it is
    Ref<PlayerItemHolder>
        holder; // whose hands or pockets it is in, as far as this peer knows; null while it is free
    bool IsPocketed() const { return _pocketed; }
    Sync<bool> PickupLocked{this, &HeldItem::OnPickupLockedChanged}; // nobody can take it; set by the server
    double PickupLockSince = 0; // when that last changed, in this peer's real time
    bool IsFree() const { return !holder && !PickupLocked; } // even if it is broken
    virtual bool MayBeTaken() const { return true; } // by anyone who finds it unlocked
    bool EverHeld() const { return _everHeld; }      // on the server
    bool IsUntouchedScenePlacement() const;

    // For its holder and the server's inventory, on every peer that is told about it.
    void PickUp(PlayerItemHolder& newHolder);
    void PutInPocket();
    void TakeOutOfPocket();
    void Drop(Vector3 velocity);
    void ClearHolder() { holder = nullptr; }

    // On the server
    void ServerTakeFromHolder();
    void ServerReleaseToWorld();
    void ServerGiveToHost();   // the host moves it from now on
    void ServerBeginReclaim(); // the same, once it has come to rest
    bool ServerReclaimNow();   // the same for one that a client still moves; false if it is being held
    void ServerEnsureNetworkTransform();
    void ServerPutBack(Connection& client); // on that client alone, whose player seemed to have taken it
    void ServerRecoverTo(Vector3 position, Quaternion rotation);
    void ServerExemptFromSave();
    void ServerRestoreEverHeld(bool everHeld);
    void EnableNetworkTransform(Vector3 position, Quaternion rotation);
    void SuspendInterpolation();
    void RestoreInterpolation();

    // Wear
    int MaxDurability() const { return maxDurability; }
    int Durability() const { return _durability; }
    bool HasDurability() const { return maxDurability > 0; }
    bool IsBroken() const { return HasDurability() && _durability < 1; }
    void UseDurability(int amount); // on the server or the holder's peer
    void ServerSetDurabilityFraction(float fraction);

    // How it is held
    HoldHand PrimaryHand() const { return primaryHand; }
    bool HasSecondaryGrip() const { return bool(secondaryGrip); }
    float GripRadius() const { return gripRadius; }
    float LookInfluence() const { return lookInfluence; }
    float VerticalPitchInfluence() const { return verticalPitchInfluence; }
    ItemPose GetPrimaryGripPose(ItemPose item) const;
    std::optional<ItemPose> GetSecondaryGripPose(ItemPose item) const;
    virtual ItemPose ComputeHold(const HoldContext& context);
    ItemPose ApplySpring(Vector3 motorPosition, ItemPose target, float time);
    Vector3 ApplyWallAvoidance(Vector3 sightOrigin, ItemPose item);
    void SnapshotWallCheckPoints();
    void CarryWallCheckPoints(Vector3 way);            // with a holder who is carried by something else
    float FreeShare(Vector3 eye, ItemPose item) const; // of the way from the eye to the item, before walls
    bool HasRackPoint() const { return bool(rackPoint); }
    ItemPose GetRackPose(ItemPose slot) const; // with its rack point on the slot

    // How much of the holder's body is involved in lifting it and in the blow, from 0 to 1
    struct Effort {
        float lift = 0, blow = 0;
    };
    virtual Effort BodyEffort() const { return {}; }

    // For subclasses to override
    virtual bool RackAllowedNow() const { return true; }
    virtual bool MovedWithoutHolding() const { return false; }
    virtual bool SavePersisted() const { return !_saveExempt; }
    virtual bool CanSavePersist() const { return SavePersisted(); } // for a template
    virtual bool HasActionTarget() const { return false; }
    virtual bool StrikesAs(SwingToolKind) const { return false; }
    virtual bool HasMotor() const { return false; }
    virtual float SecondsPerUse() const { return 1; } // at the least
    virtual bool DropsWithPhysics() const { return true; }
    virtual bool HeldInPlace() const { return false; }
    virtual bool ReleasedIntoTerrain() const { return false; }
    virtual bool CanPocket() const { return true; }
    virtual bool IsUrgent() const { return false; }   // hands prefer it to everything next to it
    virtual bool RunsAway() const { return false; }   // from anyone who wants to take it
    virtual bool UsesScroll() const { return false; } // instead of its holder's hotbar
    virtual bool CanPlayerDrop() const { return true; }
    virtual Vector3 ModifyDropVelocity(Vector3 velocity) const { return velocity * throwVelocityMultiplier; }
    virtual HoverOutlineTarget* GetActionPreview() const { return nullptr; } // what its action would hit

    // Its descriptions
    virtual std::string GetDisplayName() const;
    virtual void GetItemAttributes(std::vector<ItemAttribute>& attributes) const;
    virtual void GetActionPrompts(std::vector<std::string>&) const {} // lines with the keys for its actions
    bool ShowInfo() const override;
    std::string GetInfoTitle() const override { return GetDisplayName(); }
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;
    virtual std::string HoldTip() const { return holdTip; } // for players who hold it for the first time

    // Saving. Subclasses call the base first and add their own keys.
    virtual SaveData GetItemSaveData() const;
    virtual void ApplyItemSaveData(const SaveData& data);

    // Right after a use has achieved something, on the holder's own peer: the item, whether it was its other swing,
    // the place.
    static Event<HeldItem&, bool, Vector3>& LocalEffectiveUse();

    // On every peer
    virtual void OnPocketRefused() {}
    virtual void OnPocket() {}
    virtual void OnUnpocket() {}
    virtual void OnPickUp() {}
    virtual void OnDrop() {}
    // On the holder's own peer. An unfinished use is stopped when the item leaves the hands.
    virtual void OnUseStart() {}
    virtual void OnUseHeld() {}
    virtual void OnUseStop() {}
    virtual void OnSecondaryUseStart() {}
    virtual void OnSecondaryUseHeld() {}
    virtual void OnSecondaryUseStop() {}

    // The last drop, for anyone looking for lost things.
    std::string DescribeLastDrop() const;
    Vector3 LastDropVelocity() const { return _lastDrop.velocity; }
    std::optional<Vector3>
    TakeDropSight(); // from where the dropper saw it; once, and only just after the drop

protected:
    void Awake() override;
    void OnServerStart() override;

    static std::optional<int> SavedNumber(const SaveData& data, const std::string& key); // if it is a number
    void RaiseLocalEffectiveUse(bool alt, Vector3 point);
    // Players who have just achieved something might still be holding the button, so no tip explains why it has no
    // effect.
    void NoteWork(); // effective uses call this themselves
    bool HasJustWorked(double seconds = 5) const;
    void AddSpringImpulse(Vector3 positionVelocity, Vector3 rotationVelocityDegrees);

    // Subclasses animate these while they are held.
    Vector3 holdOffset{0.2f, -0.15f, 0.35f}, holdRotation;
    float _springInfluence = 1;
    float springStrength = 150, springDamper = 15, rotationSpringStrength = 150, rotationSpringDamper = 15;
    float _firmness = 0; // of the grip: at 1, as in a blow, the item hardly lags behind the hand

    Ref<Rigidbody> itemRigidbody;

private:
    void CmdUseDurability(Connection& sender, int amount);
    void RpcReleasedToWorld(Vector3 position, Quaternion rotation);
    void TargetPutBack(Connection&, Vector3 position, Quaternion rotation) {
        RpcReleasedToWorld(position, rotation);
    }
    void RpcEnsureNetworkTransform(Vector3 position, Quaternion rotation);
    void RpcPlayBreakEffect(uint32_t breakerNetId);
    void OnPickupLockedChanged(bool before, bool now);

    void ServerUseDurability(int amount);
    void ServerBreak();
    void PlayBreakEffect(Vector3 point, uint32_t breakerNetId);
    void LetGoLocally();
    void SetPassesPlayers(bool passes);
    Routine TouchPlayersAgain(Ref<Player> dropper);
    Routine Reclaim();
    void SwitchParts(bool shown);
    std::optional<ItemAttribute> DurabilityMeter() const;
    void CacheGrips();
    void UpdateLag(Vector3 motorPosition, ItemPose target, float time);
    bool ChecksWalls() const;
    bool MeetsWall(Vector3 from, Vector3 to, RaycastHit& hit) const;
    std::optional<Vector3> PushOut(Vector3 from, Vector3 to) const;
    void ComeOutOfWall(Vector3 sightOrigin);

    // Set in content
    HoldHand primaryHand = HoldHand::Right;
    Ref<GameObject> primaryGrip, secondaryGrip, rackPoint, breakEffect;
    float gripRadius = 0.019f; // what the fingers close around
    float throwVelocityMultiplier = 1, tumbleSpinPerSpeed = 90, maxTumbleSpin = 1080; // degrees
    float itemMaxDepenetrationSpeed = 1;
    int maxDurability = 0;
    Sound breakSound;
    std::string worldInfoKey, holdTip;
    float verticalPitchInfluence = 0.15f, lookInfluence = 1;
    bool wallAvoidance = true;
    std::vector<Ref<GameObject>> wallCheckPoints;
    float wallCheckRadius = 0.025f, wallCorrectionSmoothing = 20;

    Sync<int> _durability{this};
    bool _pocketed = false, _everHeld = false, _saveExempt = false, _isWorthless = false,
         _breakEffectPlayed = false;
    bool _authoredInterpolation = false;
    Ref<NetworkTransform> _mover;
    double _workedAt = -1e9;
    std::vector<Ref<Component>> _hidden; // what pocketing switched off
    RoutineHandle _reclaim, _touchAgain;

    struct LastDrop {
        std::string by;
        Vector3 position, velocity;
        double time = -1;
        std::optional<Vector3> sight;
    } _lastDrop;

    // The lag behind the hand
    ItemPose _primaryGrip, _secondaryGrip; // relative to the item
    Spring _springs[3];
    Quaternion _rotationLag;
    Vector3 _rotationLagVelocity; // radians per second
    Vector3 _lastLocalTarget;
    Quaternion _lastTargetRotation;
    bool _lags = false;

    // Walls
    std::vector<Vector3> _checkOffsets, _checkedAt;
    Vector3 _correction;
    bool _checks = false;
};
