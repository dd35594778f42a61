// Keeps loose things from getting lost: where there is no floor below them, and inside terrain that has closed over
// them or that they were pushed through. It runs on the peer that moves the body.
//
//     RigidbodyFallProtection.cpp          the floor below it, and where it goes without one
//     RigidbodyFallProtection_Terrain.cpp  out of terrain
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/References.h"

class Collider;
class HeldItem;
class NetworkIdentity;
class Rigidbody;

class RigidbodyFallProtection : public Component {
    COMPONENT(RigidbodyFallProtection, Component);

public:
    Event<> Recovered;      // it was returned to a safe place
    bool HoldOffSettling(); // whether it is inside terrain and about to be moved out
    static bool IsAboveGround(Vector3 place, float deepest = 100);

protected:
    void Awake() override;
    void OnEnable() override;
    void FixedUpdate() override;

private:
    bool MovesHere() const;
    bool IsSeized() const; // by a player, a machine or a robot

    // The floor
    void CheckGround();
    void PutBack();
    bool RecoverToKillBox();
    void PlaceAt(Vector3 position, Quaternion rotation);
    std::string DropNote() const;

    // Terrain
    void ResetInside();
    Vector3 LastStepFrom(Vector3 centre, float speed, float& fastest);
    bool CrossSurface(); // true if it had to be moved back, as below
    bool LeaveTerrain();
    void EjectFrom(const Collider& terrain, Vector3 centre);
    bool FindPlaceOutsideEgg(const Collider& terrain, Vector3 centre, Vector3& place) const;
    void MoveCentre(Vector3 to, Vector3 from, const char* where);
    const Collider* FindTerrainAround(Vector3 point) const; // null if the point is outside
    bool FindTerrain(Vector3 origin, Vector3 direction, float distance, struct RaycastHit& hit) const;
    float FitRadius() const;

    // Set in content
    float _snapshotInterval = 1, _groundCheckDistance = 100, _invalidDuration = 3;
    float _insideCheckInterval = 1, _insideCheckIntervalMoving = 0.25f, _insideGraceSeconds = 1.5f;

    Ref<Rigidbody> _rb;
    Ref<NetworkIdentity> _identity;
    Ref<HeldItem> _item;

    Vector3 _lastValidPosition;
    bool _hasValidPosition = true;
    float _snapshotTimer = 0, _invalidTimer = 0;
    double _lastValidTime = -1; // negative: never yet

    double _looseSince = 0;
    Vector3 _looseFrom;
    float _insideTimer = 0;
    int _insideStrikes = 0;
    Vector3 _lastCentre; // in the last step
    float _lastSpeed = 0;
    bool _hasLastCentre = false, _letGoByPlayer = false;
    bool _restJudged = false; // asleep, and outside
};
