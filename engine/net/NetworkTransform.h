// Carries an object's pose from the one peer that moves it to all others. There its body is kinematic,
// whatever code sets: "not kinematic" means "simulated here".
//
// It can be switched off on one peer or on all. A pose that was on its way before a teleport, a reset, a
// switch or a change of owner moves nothing afterwards.
#pragma once

#include "engine/net/MovingPoses.h"
#include "engine/net/NetworkComponent.h"

#include <deque>

enum class MovedBy { Server, Owner }; // an object without an owner is moved by the server
ENUM(MovedBy);

class NetworkTransform : public NetworkComponent {
    COMPONENT(NetworkTransform, NetworkComponent);

public:
    MovedBy mover = MovedBy::Server;

    bool MovesHere() const;
    // Puts the object there at once, on all peers. For the server.
    void Teleport(Vector3 position, Quaternion rotation);
    // Drops the poses that are on their way to this peer. The object stays where it is until newer ones come.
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

    // From the owner; then from the server, to all others. What moves comes there as MovingPoses.
    void CmdMove(MovingPose moving);
    void CmdRest(SentPose pose);
    void RpcRestOthers(SentPose pose) { Receive(pose, true); }
    void RpcRest(SentPose pose) { Receive(pose, true); } // from the server by itself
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

    bool _refused = false; // a pose outside the world, which is told once

    // On the others.
    std::deque<SentPose> _poses; // on the way from the first to the second; none at rest
    bool _rests = false;         // the last one is a rest
    double _shown = 0;           // the moment of the mover's time that is shown, in seconds
    double _arrival = 0;         // of the last pose, in this peer's time
    uint32_t _newest = 0;        // its time
    uint8_t _run = 0;            // of the last pose
    uint8_t _droppedRun = 0;     // of its poses, those are dropped that were sent
    uint32_t _droppedBefore = 0;
};
