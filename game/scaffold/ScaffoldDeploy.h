// Keeps a rolling tower stowed until it is opened, like a door: it then slides out to its place. When closed again,
// it turns back and slides home.
#pragma once

#include "engine/math/Curve.h"
#include "game/facility/Door.h"

class PushableScaffold;

class ScaffoldDeploy : public Door {
    COMPONENT(ScaffoldDeploy, Door);

public:
    bool IsOpen() const override { return _deployed; }
    void ServerOpen() override;
    bool ServerClose() override; // only if the tower is in its place

    bool IsReady() const { return _deployed && !IsSliding(); }
    bool IsSliding() const { return Progress() < 1; }
    bool IsStowing() const { return !_deployed && IsSliding(); }
    float StowAngle() const; // on its way home
    Vector3 PivotPosition(Vector3 deployedPosition) const;

protected:
    void Awake() override;

private:
    void OnDeployedChanged(bool before, bool now);
    float Progress() const; // of the last slide, by the crew's clock, so that joiners see the same
    float Place() const;    // 0: stowed, 1: in its place
    double ChangeTimeNow() const;

    // Set in the scene.
    Vector3 _lockedPosition; // its pivot's, in world space
    float _slideDuration = 6;
    Curve _slideCurve; // without keys, it starts and stops smoothly

    Sync<double> _changeTime{this, -1e9}; // on the crew's clock
    Sync<float> _stowFromAngle{this};
    Sync<bool> _deployed{this, false, &ScaffoldDeploy::OnDeployedChanged};

    Ref<PushableScaffold> _scaffold;
};
