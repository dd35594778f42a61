// Finds a path over the navigation mesh and follows it: turns, speeds up, slows down before corners and the
// end.
//
// It can move its object itself, or only say where it would go next while other code moves the body. That
// code then reports where the body went with Move or SetNextPosition. Position and rotation can be switched
// separately. A disabled agent counts as off the mesh and leaves the object alone.
#pragma once

#include "engine/navigation/Navigation.h"
#include "engine/objects/Component.h"

class NavigationAgent : public Component {
    COMPONENT(NavigationAgent, Component);

public:
    float speed = 3.5f, acceleration = 8, angularSpeed = 120; // m/s, m/s², degrees/s
    float stoppingDistance = 0;
    float baseOffset = 0; // of the object above the mesh
    uint32_t areas = NavigationMesh::AllAreas;
    bool autoBraking = true; // slows down before the end of the path
    bool updatePosition = true, updateRotation = true;
    bool isStopped = false; // keeps its path

    // False if the agent is off the mesh. The search runs in the next frame; setting the same destination
    // again doesn't restart it.
    bool SetDestination(Vector3 destination);
    void SetPath(const NavigationPath& path);
    void ResetPath();

    bool IsOnMesh() const { return _onMesh; }
    bool Warp(Vector3 position); // to the mesh near that point; false if there is none
    void Move(Vector3 displacement);

    bool IsPathPending() const { return _pending; }
    bool HasPath() const { return _corner < _path.corners.size(); } // and is on its way
    NavigationPath::Status PathStatus() const { return _path.status; }
    const NavigationPath& Path() const { return _path; }
    Vector3 Destination() const { return _destination; }
    Vector3 SteeringTarget() const;  // the next corner, or the agent's own position if it has no path
    float RemainingDistance() const; // infinite until a path is known

    Vector3 NextPosition() const { return _position; }
    void SetNextPosition(Vector3 position); // where the body went
    Vector3 Velocity() const { return _velocity; }
    void SetVelocity(Vector3 velocity) { _velocity = velocity; }
    Vector3 DesiredVelocity() const { return _desiredVelocity; }

protected:
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    void Search();
    void Steer(float delta);
    float FastestTurn(Vector3 way) const;
    void PlaceObject(float delta);

    NavigationPath _path;
    size_t _corner = 0; // the next one
    Vector3 _destination, _position, _velocity, _desiredVelocity;
    bool _onMesh = false, _pending = false;
    float _blockedFor = 0;
    int _searchedAt = 0; // as counted by Navigation::Changes
};
