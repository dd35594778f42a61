// A small camera on an arm that watches the crew. It follows the nearest player it sees, and leans towards anyone who
// comes close. While it sees nobody, it sweeps from side to side by the shared clock, so that it looks the same way on
// all peers.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>
#include <vector>

class BotMotorLoop;
class Player;

class SecurityCamera : public Component {
    COMPONENT(SecurityCamera, Component);

public:
    // The joints, each a child of the one before it, and a lamp that blinks.
    Ref<GameObject> swivel, upperArm, forearm, cameraHead, indicator;
    Vector3 swivelAxis{0, 1, 0}, armBendAxis{0, 0, 1}, cameraTiltAxis{0, 0, 1}; // in the joint's own space
    Vector3 lensAxis{0, 1, 0};                                                  // where the head looks
    float maxYaw = 180; // to either side; angles are degrees
    Vector2 tiltRange{-70, 70};

    float seeDistance = 12, retargetInterval = 0.3f;
    std::vector<std::string> sightBlockers; // layers; empty: all, even the players' own
    float targetHeightOffset = 1.4f;        // above a player's feet
    float trackResponse = 5, trackMaxSpeed = 120;

    float upperArmReach = 20, forearmReach = -25; // how far they bend at full lean
    Vector2 leanDistanceRange{12, 3};             // no lean, and full lean
    float searchLean = 0.1f, leanResponse = 1.5f;

    float searchYawRange = 60, searchDip = 30;
    float sweepSpeed = 20, sweepPause = 1.5f;
    float searchResponse = 8, searchMaxSpeed = 40;

    Ref<BotMotorLoop> servo;
    float servoFullSpeed = 60;
    float blinkPeriod = 1.5f, blinkOnTime = 0.15f;

    const Player* Watched() const { return _target.Get(); }

protected:
    void Awake() override;
    void Update() override;

private:
    bool HasAllParts() const;
    void FindRestHeading();
    void UpdateIndicator();
    Player* FindTarget() const;
    Vector3 TargetPoint(const Player& player) const;
    float SweepAngle() const;
    Vector3 SearchDirection(Vector3 axis, Vector3 heading) const;

    // How joints move; speeds are in degrees a second.
    struct Pace {
        float response, maxSpeed;
    };
    static float Step(float delta, Pace pace);
    void TurnTo(Vector3 aim, Vector3 axis, Vector3 heading, Pace pace);
    void ApplyLean(float lean);
    void TiltTo(Vector3 aim, Pace pace);

    bool _valid = false;
    Quaternion _swivelRest, _upperRest, _forearmRest, _cameraRest;
    Vector3 _swivelAxisInParent, _headingInParent;
    float _yaw = 0, _lean = 0, _tilt = 0;
    Ref<Player> _target;
    double _nextRetarget = 0;
    float _searchSeed = 0; // its own place in the sweep, from 0 to 1
};
