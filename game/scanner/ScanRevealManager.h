// Which of the egg's deposits scans have revealed. The server decides for how long; each peer lets them appear and
// fade.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Singleton.h"
#include "game/words/ResourceType.h"

class TerrainDepositManager;

class ScanRevealManager : public NetworkComponent, public Singleton<ScanRevealManager> {
    COMPONENT(ScanRevealManager, NetworkComponent);

public:
    static constexpr int TypeBit(ResourceType type) {
        return 1 << int(type);
    } // in masks of types to look for

    // Deposits are identified by their place in the egg's list.
    bool IsRevealed(int index) const;
    float RevealStrength01(int index) const; // as this peer shows it

    // On the server. Reveals the deposits in a cone round the direction from the egg's middle, down to a share of the
    // way there. False if none of them is new.
    bool ServerScan(Vector3 direction, float radiusDeg, float depthFrac, int typeMask);
    void SetRevealDuration(float seconds);

protected:
    void Awake() override;
    void Start() override;
    void Update() override;
    void OnServerReload() override;

private:
    void ServerExpire();
    void Fade();

    float revealDurationJitter = 0.25f; // of each deposit's time, either way
    float fadeTime = 1.5f;

    Sync<float> revealDuration{this, 120};      // seconds
    Sync<std::vector<uint8_t>> _revealed{this}; // a bit for each deposit

    Ref<TerrainDepositManager> _deposits;
    std::vector<float> _strength; // of each deposit

    // On the server
    std::vector<double> _expireAt; // of Time::Now, for each deposit
    float _untilExpiryCheck = 0;
    std::vector<bool> _counted; // for work orders
};
