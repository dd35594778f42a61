// A stick of dynamite. A blowtorch or another blast lights it, and it explodes when its fuse has burned down. When
// thrown, it sticks to what it hits: a wall, a machine, somebody's back. One in a hundred goes off where it lands.
//
// The server lights it and makes it explode. The peer that moves it finds out where it sticks.
//
//     Dynamite.cpp        the fuse, and what players are told
//     Dynamite_Stick.cpp  in flight, and where it sticks
//     Dynamite_Blast.cpp  what the explosion does
#pragma once

#include "engine/physics/Listeners.h"
#include "game/player/items/HeldItem.h"
#include "game/tools/DynamiteStick.h"

class Collider;
class EggShellSync;
class Light;
class ParticleSystem;
class Player;
class ScaffoldBoltVisual;
struct SurfaceAttachment;
struct TerrainType;

class Dynamite : public HeldItem, public ContactListener {
    COMPONENT(Dynamite, HeldItem);

public:
    bool IsLit() const { return isLit; }
    bool HasExploded() const { return _hasExploded; }
    bool IsStuck() const { return _stick->stuck; }
    void Ignite(uint64_t creditSteamId); // on the server; 0: the credit goes to its last holder

    bool RackAllowedNow() const override { return CanPocket() && !IsStuck(); }
    bool CanPocket() const override { return !isLit && !_hasExploded; }
    bool IsUrgent() const override { return isLit && !_hasExploded; }
    bool DropsWithPhysics() const override { return !_hasExploded; }
    bool HeldInPlace() const override { return IsStuck(); }
    bool SavePersisted() const override { return !_hasExploded && Super::SavePersisted(); }
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;
    void OnPocketRefused() override;
    void OnPickUp() override;
    void OnDrop() override;
    void OnContactBegin(const Contact& contact) override;

protected:
    void Awake() override;
    void FixedUpdate() override;
    void Update() override;
    void LateUpdate() override;
    void OnDestroy() override;

private:
    // The fuse
    void OnIsLitChanged();
    void CmdLand();

    // Sticking
    const DynamiteStick& ActiveStick() const;
    bool CanStickNow() const;
    const Player* PlayerToPass() const;
    void StickToPlayerAhead();
    void StickTo(const SurfaceAttachment& place);
    void CmdStick(Connection& sender, DynamiteStick stick);
    void Hold();
    void LetGo();
    bool FindFrame(ItemPose& frame);
    void ServerCheckSupport();
    void ServerUnstick(const char* why);

    // The blast
    void Explode();
    void OnHasExplodedChanged();
    void Flash();
    void ShowRefusedTip(Vector3 centre);
    void ThrowBodies(Vector3 centre);
    void KnockOutPlayers(Vector3 centre) const;
    void LoosenBolts(Vector3 centre) const;
    void LightOthers(Vector3 centre) const;
    bool IsInSight(Vector3 from, Vector3 to, const ScaffoldBoltVisual* bolt = nullptr) const;
    Routine BreakShell(Ref<EggShellSync> shell, Vector3 centre);
    Routine Vanish();
    void RpcPlayShake(Vector3 centre);
    void TargetRefusedTip(Connection&, std::string key);

    // Set in content. Lengths are metres.
    Ref<ParticleSystem> fuseParticles;
    Sound fuseLoopSound;
    float fuseDuration = 5;
    Ref<GameObject> fuse; // shortens along its y axis as it burns
    float fuseLength = 0.15f;
    Ref<GameObject> explosionObject, visualMesh; // shown and hidden by the explosion
    Ref<Light> flash;                            // everything bright is on its object or below
    float despawnDelay = 10;
    float dropIgniteChance = 0.05f;
    float minStickSpeed = 4;

    int heatDigs = 15; // it agitates the egg as much as this many digs
    float explosionRadius = 4, explosionForce = 700, explosionUpwardModifier = 1;
    float terrainDamageWeight = 1, terrainDamageRadius = 4, maxPickupVolume = 0.25f;
    std::vector<std::shared_ptr<TerrainType>> breakableTerrainTypes; // empty: all
    float shellHitThreshold = 1, shellDamageRadius = 4;
    int maxShellSplits = 100, shellSplitsPerFrame = 1;
    Vector2 knockOutDuration{4, 0.5f}; // at the centre, at the edge
    float scaffoldLoosenAmount = 1, scaffoldRadius = 1.25f;
    float shakeRadius = 15, shakeMagnitude = 3;

    Sync<bool> isLit{this, &Dynamite::OnIsLitChanged};
    Sync<bool> _hasExploded{this, &Dynamite::OnHasExplodedChanged};
    Sync<double> _fuseEndTime{this, -1}; // in GameTime
    Sync<DynamiteStick> _stick{this};

    std::vector<Ref<Collider>> _solids;
    Vector3 _fuseRest;
    SoundHandle _hiss;
    uint64_t _creditSteamId = 0, _lastHolderSteamId = 0;

    // In flight
    bool _inFlight = false, _mayGoOff = false;
    Ref<Player> _thrower;
    double _throwTime = 0;
    Vector3 _lastPosition, _lastVelocity;

    // Stuck
    DynamiteStick _pendingStick; // until the server has answered
    double _pendingUntil = 0;
    bool _isHeld = false;
    double _heldSince = 0;
    Vector3 _wayBack; // to where this peer saw it then, still in flight
    Ref<GameObject> _followed;
    double _nextSupportCheck = 0;
};
