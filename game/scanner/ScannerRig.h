// The scanner round the egg: where it looks, how many scans it has left, and what its crew has set. Its app sends all
// requests; the arm, the light and the displays follow what is shown here.
//
// A scan finds deposits in a cone round the aim, down to a depth. Upgrades increase both.
//
//     ScannerRig.cpp        what the server decides
//     ScannerRig_Shows.cpp  what each peer sees of it
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"
#include "game/scanner/ScanAim.h"

class EggMeshGenerator;
class EggScanDisplay;
class ScanReticle;

class ScannerRig : public NetworkComponent, public Singleton<ScannerRig> {
    COMPONENT(ScannerRig, NetworkComponent);

public:
    // The two dials on its screen, as shares of what upgrades allow. They share a budget.
    struct Dials {
        float size = 0.5f, depth = 0.5f;
        RECORD(Dials);
    };
    Dials Fit(Dials dials) const;                   // both give way
    Dials Fit(Dials dials, bool depthYields) const; // one of them does, while the other is being moved

    // On any peer.
    float ConeRadiusDeg() const { return SpreadDegrees(maxSpread01); }
    float ScanDepthFrac() const { return maxDepth01 * maxDepthFrac; } // of the way to the egg's middle
    float SpreadDegrees(float spread01) const;
    float DepthMeters(float depth01) const;
    float MinLatitude() const { return Min(minLatitude, maxLatitude); }
    float MaxLatitude() const { return maxLatitude; }
    int Charges() const { return _charges; }
    int MaxCharges() const { return maxCharges < 1 ? 1 : maxCharges; }
    float CooldownLeft() const;                               // seconds, until all charges are back
    bool FoundNothingNew() const { return _foundNothingNew; } // by its last scan, until turned or charged
    int FilterMask() const { return _filterMask; }            // a bit for each type of resource
    Event<int> FilterMaskChanged;

    // As this peer shows it.
    ScanAim ShownAim() const { return _shownAim; }
    Dials ShownDials() const { return _shownDials; }
    float Flash01() const { return Clamp01(_flash / Max(flashTime, 0.01f)); } // since a scan
    bool ViewTurns() const { return viewTurns; }

    // On the server.
    void ServerDriveAim(Vector2 push); // degrees round the egg, and a share of its height
    void ServerSetDials(Dials dials);
    void ServerSetView(float yaw, double at);
    void ServerSetFilters(int mask);
    void ServerSeedFilterMask(int allTypes); // until somebody has chosen
    bool ServerScan();                       // false if no charge is left, or no type is selected
    void SetScanCooldown(float seconds);
    void SetMaxSpread(float spread01);
    void SetMaxDepth(float depth01);

protected:
    void Awake() override;
    void OnServerStart() override;
    void Update() override;

private:
    void ServerTickCharges();
    void ServerStepAim(float time);
    ScanAim Clamped(ScanAim aim) const;
    float Budget() const { return (maxSpread01 + maxDepth01) * budgetFraction; }
    int EffectiveFilterMask() const;

    void RpcScanFired();
    void OnFilterMaskSynced(int, int now) { FilterMaskChanged.Raise(now); }
    void FollowMachine(float time);
    void TurnView(EggScanDisplay& display) const;
    void DrawReticle(const EggScanDisplay& display);

    // Set in the scene.
    float minRadiusDeg = 5, maxRadiusDeg = 55; // half the cone's angle, without and with all spread
    float maxDepthFrac = 0.9f;
    float minLatitude = 0.15f, maxLatitude = 0.85f;
    float startAzimuth = 0, startLatitude = 0.2f;
    float budgetFraction = 0.6f;
    float aimMaxSpeed = 40, aimAcceleration = 60; // degrees
    Color reticleColor{1, 0.2f, 0.2f};
    float flashTime = 0.15f, aimSmoothing = 15;
    bool viewTurns = false; // otherwise the display shows the egg from one side
    float fixedViewYaw = 180;
    int maxCharges = 3;
    bool _resourceFiltersEnabled = false; // otherwise each scan looks for everything the scanner knows

    Sync<float> scanCooldown{this, 60};
    Sync<float> maxSpread01{this, 0.25f}, maxDepth01{this, 0.3f}; // what upgrades allow
    Sync<ScanAim> _aim{this};
    Sync<Dials> _dials{this};
    Sync<float> _viewYaw{this}; // of the display, at a moment of GameTime; it keeps spinning from there
    Sync<double> _viewYawAt{this};
    Sync<int> _filterMask{this, &ScannerRig::OnFilterMaskSynced};
    Sync<int> _charges{this};
    Sync<double> _rechargeAt{this}; // of GameTime
    Sync<bool> _foundNothingNew{this};

    // On the server
    ScanAim _target;
    Vector2 _aimVelocity; // degrees a second
    bool _filterMaskSeeded = false;

    // On each peer
    ScanAim _shownAim;
    Dials _shownDials;
    bool _showsMachine = false; // it has taken over the machine's state once
    float _flash = 0;
    Ref<ScanReticle> _reticle;
    mutable Ref<EggMeshGenerator> _egg;
};
