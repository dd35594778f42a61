// Tells the motor where a ladder is, when the character grabs it and lets go, and how fast it climbs.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"

struct CharacterHit;
class Ladder;

class PlayerLadder : public Component {
    COMPONENT(PlayerLadder, Component);

public:
    float rayOriginHeight = 0.5f, handRayOriginHeight = 1.5f; // where it looks for a ladder
    float rayDistance = 0.6f;
    float groundCheckDistance = 0.15f;
    float climbSpeed = 3;
    float climbResponse = 15; // 1/s

    void UpdateInput(Vector2 move, Quaternion rotation) { _moveInput = move, _lookRotation = rotation; }
    void DetectLadder(Vector3 motorPosition, Quaternion motorRotation);
    bool ShouldEnter(bool runs, float deltaTime);
    bool ShouldExit(); // ExitedFromTop then says which way
    Vector3 UpdateLadderVelocity(Vector3 motorPosition, Vector3 velocity, float deltaTime) const;
    void OnMovementHit(const CharacterHit& hit) const; // tells those who climb against a floor why they stop
    Quaternion GetLadderRotation() const;
    void EnterLadder() { _isOnLadder = true; }
    void ExitLadder() { _isOnLadder = false, _currentLadder = nullptr; }

    Ladder* CurrentLadder() const { return _currentLadder.Get(); }
    bool IsOnLadder() const { return _isOnLadder; }
    bool ExitedFromTop() const { return _exitedFromTop; }
    Vector3 LadderNormal() const { return _ladderNormal; }
    bool LadderAtHandHeight() const { return _ladderAtHandHeight; }

private:
    bool EndsInTheAir(Vector3 motorPosition) const;

    Ref<Ladder> _currentLadder;
    Vector3 _ladderNormal{0, 0, 1};
    bool _ladderDetectedThisFrame = false, _ladderAtHandHeight = false, _groundDetected = false;
    bool _isOnLadder = false, _exitedFromTop = false;
    float _timeBeforeIt = 0;
    Vector2 _moveInput;
    Quaternion _lookRotation;
};
