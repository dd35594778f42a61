// The hat on a player's head. The server decides who wears which; each peer puts it on by itself.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"

class HatItem;
class Player;

class PlayerHatWearer : public NetworkComponent {
    COMPONENT(PlayerHatWearer, NetworkComponent);

public:
    HatItem* WornHat() const { return _wornHat.Get(); } // null until it is known here
    bool IsWearingHat() const { return _wornHatNetId != 0u; }
    bool HasRoomFor(const HatItem& hat) const; // it would replace the current one
    Vector3 WearerPosition() const;
    uint64_t SteamId() const;

    void RequestWear(HatItem& hat); // called by the owner

    // On the server
    HatItem* ServerWornHat() const;
    void ServerWear(HatItem& hat, bool animate); // destroys the previous one
    void ServerDestroyWornHat();
    static PlayerHatWearer* ServerWearerOf(const HatItem& hat);
    static uint64_t ServerAwaitedBy(const HatItem& hat); // its wearer, if they haven't joined yet, or 0
    static void ServerClearTemporaryHats();              // every night
    static void ServerClearAllHatSlots();                // before a world is loaded
    static void ServerRestoreWornHat(uint64_t steamId, HatItem* hat); // waits for its wearer

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnServerStop() override;
    void OnClientStart() override;
    void Update() override;
    void OnDestroy() override;

private:
    void CmdWear(Ref<NetworkIdentity> hat);
    void RpcPlayWearSound(Ref<NetworkIdentity> hat);
    void OnWornHatChanged(uint32_t before, uint32_t now);

    static std::vector<Ref<PlayerHatWearer>> ServerWearers();
    GameObject* FirstPersonView() const;
    void TryResolveWornHat();
    void ApplyWorn(HatItem& hat, bool animate);
    void TakeOff();
    void TryClaimRestoredHat();

    Ref<Player> _player;
    float _maxWearDistance = 6;

    Sync<uint32_t> _wornHatNetId{this, &PlayerHatWearer::OnWornHatChanged};
    Ref<HatItem> _wornHat;
    bool _clientStarted = false, _animateOnResolve = false;
};
