// The water in the pit around the egg: it rises while any pipe leaks, and drains afterwards. Players slip in it. One
// per scene.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Singleton.h"

class Renderer;

class LabFlood : public NetworkComponent, public Singleton<LabFlood> {
    COMPONENT(LabFlood, NetworkComponent);

public:
    // The water as this peer shows it.
    static bool IsSubmerged(Vector3 point);
    float Depth() const { return _shown; }
    float SurfaceY() const { return dryLevel + _shown; }
    bool IsFlooded() const { return _shown > 0.02f; }
    float DepthAt(Vector3 point) const { return Max(0, SurfaceY() - point.y); }

    // On the server
    float ServerDepth() const { return _depth; }
    float ServerHighestY() const { return dryLevel + Max(_depth, _target); } // the height it will rise to
    static void ServerFollowPipes(); // called when a pipe starts or stops leaking
    void SetFlooding(bool flooding);
    void ServerRestore(float depth, bool flooding);

protected:
    void Awake() override;
    void OnClientStart() override;
    void Update() override;

private:
    void OnDepthChanged();
    void ShowWater();

    // Set in the scene
    Ref<GameObject> waterPlane;
    Ref<Renderer> waterRenderer; // by default the plane's
    float dryLevel = -0.15f;     // the surface's height without water
    float maxDepth = 1.2f;
    float riseRate = 0.02f, drainRate = 0.06f; // metres per second
    float displayResponse = 8, snapThreshold = 0.4f;

    Sync<float> _depth{this, &LabFlood::OnDepthChanged};
    float _target = 0; // on the server
    float _shown = 0;
};
