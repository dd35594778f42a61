// Rock around a heart of gold. Each of its parts takes some strikes, or one blast, and falls apart into pickups. It
// can't be carried.
#pragma once

#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"
#include "game/deposits/FreedDeposit.h"

class GenericPickup;
class MeshRenderer;

class Geode : public FreedDeposit {
    COMPONENT(Geode, FreedDeposit);

public:
    void ServerBlast(Vector3 centre, float radius); // breaks all parts within the sphere

    bool CanBeCarried() const override { return false; }
    bool WantsStrikeEvents() const override { return true; }
    std::string StrikeTip() const override { return strikeTipId; }
    Tips::Tip WhyNot(const PlayerItemHolder&) const override { return {strikeTipId}; }
    bool SavePersisted() const override { return Super::SavePersisted() || _brokenMask != uint64_t(0); }
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

protected:
    void Awake() override;
    void OnClientStart() override;
    void ServerOnStruck(const Strike& strike) override;

private:
    static constexpr size_t MaxParts = 64;

    bool IsWhole(size_t part) const { return parts[part] && !(_brokenMask >> part & 1); }
    bool IsEmpty() const;
    float DistanceTo(size_t part, Vector3 point) const;
    std::optional<size_t> NearestPart(Vector3 point) const;
    void ServerBreakPart(size_t part);
    void ServerCountAsMined() const;
    void ServerBurst(const MeshRenderer& part, Vector3 outward) const;
    Routine ServerDestroyEmpty();
    void RpcPartHit(uint8_t part, Vector3 worldHitDirection, Vector3 at);
    void RpcPartBroke(uint8_t part, Vector3 at, Vector3 outward);
    void ApplyMask();

    // Set in content
    Ref<GenericPickup> pickup;            // what it breaks into
    std::vector<Ref<MeshRenderer>> parts; // each with a collider
    std::string strikeTipId, foundAnnouncementId;
    int strikesPerPart = 3;
    float pickupFill = 0.35f; // the share of a part's volume that becomes pickups
    int maxPickupsPerPart = 8;
    float burstSpeed = 1.5f, burstSpread = 0.5f, burstSpawnSpread = 0.3f;
    float shakeAmount = 0.03f, shakeDuration = 0.3f;
    Ref<GameObject> partBreakEffect;
    Sound partHitSound, partBreakSound;

    Sync<uint64_t> _brokenMask{this, 0, &Geode::ApplyMask};
    std::vector<int> _hits; // on the server
    std::vector<Vector3> _rest;
    std::vector<Tween> _jolts;
};
