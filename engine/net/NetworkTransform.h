// Sends an object's pose from the one peer that moves it to all others. There its body is kinematic, whatever
// code sets: "not kinematic" means "simulated here".
//
// It can be disabled on one peer or on all. Poses that were already on their way before a teleport, a reset,
// a switch or a change of owner no longer move anything.
#pragma once

#include "engine/net/MovingPoses.h"
#include "engine/net/NetworkComponent.h"

#include <deque>

enum class MovedBy { Server, Owner }; // without an owner, the server moves the object
ENUM(MovedBy);

class NetworkTransform : public NetworkComponent {
    COMPONENT(NetworkTransform, NetworkComponent);

public:
    static constexpr double Lag = 0.1; // seconds by which the others see it late

    MovedBy mover = MovedBy::Server;

    bool MovesHere() const;
    // Moves the object there at once, on all peers. For the server.
    void Teleport(Vector3 position, Quaternion rotation);
    // Drops the poses that are on their way to this peer. The object stays where it is until new ones arrive.
    void Reset();

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnServerStart() override { RoleChanged(); }
    void OnClientStart() override { RoleChanged(); }
    void OnOwnerChanged() override;

private:
    friend struct FollowedObjects;
    friend struct MovingPoses;

    // From the owner, and then from the server to everybody else. The server passes movement on as
    // MovingPoses.
    void CmdMove(MovingPose moving);
    void CmdRest(SentPose pose);
    void RpcRestOthers(SentPose pose) { Receive(pose, true); }
    void RpcRest(SentPose pose) { Receive(pose, true); } // from the server itself
    void RpcTeleport(Vector3 position, Quaternion rotation);

    static uint32_t Milliseconds();
    void RoleChanged();
    void EpochChanged();
    void SendPose();
    bool AcceptsFromOwner(const SentPose& pose);
    void Receive(const SentPose& pose, bool rests);
    void Follow();
    void Place(Vector3 position, Quaternion rotation, bool atOnce);

    Sync<uint8_t> _epoch{this, &NetworkTransform::EpochChanged};
    bool _movedHere = false;

    // On the mover.
    SentPose _sent;
    double _nextMove = 0, _nextRest = 0;
    int _restsToSend = 0;

    bool _refused = false; // a pose outside the world, which is only logged once

    // On the others.
    std::deque<SentPose> _poses; // moving from the first to the second; empty at rest
    bool _rests = false;         // the last pose is a rest
    double _shown = 0;           // the moment that is shown, in the mover's time, in seconds
    double _arrival = 0;         // of the last pose, in this peer's time
    uint32_t _newest = 0;        // its time
    uint8_t _run = 0;            // of the last pose
    uint8_t _droppedRun = 0;     // poses from this run are dropped if they were sent early
    uint32_t _droppedBefore = 0;
};
