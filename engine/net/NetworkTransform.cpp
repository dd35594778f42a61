// The mover sends its pose 20 or 30 times a second while it changes, unreliably, and reliably once it is at
// rest. The others show the mover's time with a slight delay, so that a lost pose or two isn't missed, and
// glide between poses. They never guess ahead: an object that stops doesn't slide on.
//
// A rest is sent again a little later, since a peer may have dropped the first one along with the poses
// before a reset.
#include "engine/net/NetworkTransform.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"

DESCRIBE_ENUM(MovedBy, Server, Owner)

COMPONENT_CLASS(NetworkTransform) {
    FIELDS(mover);
    COMMAND(CmdMove, Unreliable);
    COMMAND(CmdRest);
    RPC(RpcRestOthers, ExcludeOwner);
    RPC(RpcRest);
    RPC(RpcTeleport);
}

namespace {
constexpr double Interval = 1.0 / 30;      // between poses of players and whatever they steer
constexpr double LooseInterval = 1.0 / 20; // and of everything else

constexpr double RestInterval = 0.5; // between repetitions of the same rest
constexpr int Rests = 3;             // how many times it is sent
constexpr float LeastMove = 0.001f;  // metres
constexpr float LeastTurn = 0.001f;  // radians, of half the angle
constexpr uint32_t ClockError = 30;  // milliseconds by which two peers' clocks can differ
constexpr float LongestGap = 4;      // metres between two poses; what comes from farther away jumps there

bool Differ(Vector3 position, Quaternion a, Vector3 other, Quaternion b) {
    auto apart = [&](float sign) {
        Vector4 d(a.x - sign * b.x, a.y - sign * b.y, a.z - sign * b.z, a.w - sign * b.w);
        return d.x * d.x + d.y * d.y + d.z * d.z + d.w * d.w;
    };
    return (position - other).SqrLength() > LeastMove * LeastMove ||
           std::min(apart(1), apart(-1)) > LeastTurn * LeastTurn; // q and -q are the same rotation
}
}

// All enabled ones.
struct FollowedObjects {
    std::vector<NetworkTransform*> all;

    static void Follow();
    static void Send();
};
static PeerLocal<FollowedObjects> s_objects;

void FollowedObjects::Follow() {
    for (NetworkTransform* object : s_objects->all) {
        if (object->MovesHere() != object->_movedHere) object->RoleChanged(); // `mover` has been changed
        if (!object->_poses.empty()) object->Follow();
    }
}

void FollowedObjects::Send() {
    for (NetworkTransform* object : s_objects->all)
        if (object->MovesHere()) object->SendPose();
    MovingPoses::Send();
}

static FrameHook s_follow(FrameStep::DrawnPoses, "Network transforms", &FollowedObjects::Follow, 1);
static FrameHook s_sendPoses(FrameStep::Send, "Network transforms", &FollowedObjects::Send);

uint32_t NetworkTransform::Milliseconds() { return uint32_t(int64_t(Network::Time() * 1000)); }

// Roles

bool NetworkTransform::MovesHere() const {
    if (mover == MovedBy::Server) return IsServer();
    return IsOwner() || (IsServer() && !Owner());
}

void NetworkTransform::OnEnable() {
    s_objects->all.push_back(this);
    Reset();
    RoleChanged();
}

void NetworkTransform::OnDisable() {
    std::erase(s_objects->all, this);
    RoleChanged();
}

void NetworkTransform::OnOwnerChanged() {
    if (IsServer()) _epoch = uint8_t(_epoch + 1);
    RoleChanged();
}

void NetworkTransform::RoleChanged() {
    _movedHere = MovesHere();
    bool follows = IsActive() && NetId() != 0 && !_movedHere;
    if (auto* body = gameObject.Get<Rigidbody>()) body->SetFollowing(follows);
    _poses.clear();
    _restsToSend = Rests; // whoever starts to move it tells the others where it is
    _nextRest = 0;
}

void NetworkTransform::EpochChanged() {
    _poses.clear();
    _newest = _droppedBefore = 0;
}

// Poses that the mover sent before now are dropped, unless it has restarted since then: a dropped item is
// enabled here a little later than at the player who threw it, and its flight must not be missed.
void NetworkTransform::Reset() {
    _poses.clear();
    _droppedRun = _run;
    _droppedBefore = Milliseconds() + ClockError;
    ++_sent.run;
    _restsToSend = Rests;
    _nextRest = 0;
}

void NetworkTransform::Teleport(Vector3 position, Quaternion rotation) {
    SERVER_ONLY();
    _epoch = uint8_t(_epoch + 1);
    Place(position, rotation, true);
    if (NetId() != 0) Send<&NetworkTransform::RpcTeleport>(position, rotation);
}

void NetworkTransform::RpcTeleport(Vector3 position, Quaternion rotation) {
    if (!IsServer() && IsInWorld(position)) Place(position, rotation, true);
}

void NetworkTransform::Place(Vector3 position, Quaternion rotation, bool atOnce) {
    auto* body = atOnce ? gameObject.Get<Rigidbody>() : nullptr;
    if (body)
        body->Teleport(position, rotation);
    else
        transform.SetPose(position, rotation);
}

// The mover

void NetworkTransform::SendPose() {
    double now = Time::Unscaled();
    if (now < _nextMove) return;
    Vector3 position = transform.Position();
    Quaternion rotation = transform.Rotation();
    bool moved = Differ(position, rotation, _sent.position, _sent.rotation);
    if (!moved && (_restsToSend == 0 || now < _nextRest)) return;
    if (!IsInWorld(position)) return;

    _sent = {position, rotation, Milliseconds(), _epoch, _sent.run};
    _nextMove = now + (IsServer() && !Owner() ? LooseInterval : Interval) - 0.001;
    if (moved) {
        _restsToSend = Rests;
        _nextRest = 0;
        if (IsServer())
            MovingPoses::Add(*this, MovingPose(_sent), nullptr);
        else
            Send<&NetworkTransform::CmdMove>(MovingPose(_sent));
    } else {
        --_restsToSend;
        _nextRest = now + RestInterval;
        if (IsServer())
            Send<&NetworkTransform::RpcRest>(_sent);
        else
            Send<&NetworkTransform::CmdRest>(_sent);
    }
}

// The others

bool NetworkTransform::AcceptsFromOwner(const SentPose& pose) {
    if (pose.epoch != _epoch) return false; // the owner didn't know yet
    const char* reason = mover != MovedBy::Owner     ? "state without authority"
                         : !IsInWorld(pose.position) ? "outside the world"
                                                     : nullptr;
    if (reason && !std::exchange(_refused, true))
        LogWarning("[NetworkTransform] dropped a pose for '{}' from its owner: {}", gameObject.name, reason);
    return !reason;
}

void NetworkTransform::CmdMove(MovingPose moving) {
    SentPose pose = moving.Unpack(Milliseconds());
    if (!AcceptsFromOwner(pose)) return;
    Receive(pose, false);
    MovingPoses::Add(*this, moving, Owner());
}

void NetworkTransform::CmdRest(SentPose pose) {
    if (!AcceptsFromOwner(pose)) return;
    Receive(pose, true);
    Send<&NetworkTransform::RpcRestOthers>(pose);
}

void NetworkTransform::Receive(const SentPose& pose, bool rests) {
    if (MovesHere() || !IsActive() || pose.epoch != _epoch || !IsInWorld(pose.position)) return;
    if (_newest && int32_t(pose.time - _newest) <= 0) return; // a newer one overtook it
    if (pose.run == _droppedRun && _droppedBefore && int32_t(pose.time - _droppedBefore) < 0) return;

    // If the connection was dead for a while, the owner's next commands expect it to be there already.
    Vector3 before = _poses.empty() ? transform.Position() : _poses.back().position;
    if (IsServer() && Distance(before, pose.position) > LongestGap) {
        _poses.clear();
        Place(pose.position, pose.rotation.Normalized(), true);
    }
    if (_poses.empty()) {
        // It starts to move, from where it is.
        SentPose start{transform.Position(), transform.Rotation(), pose.time - uint32_t(Interval * 1000)};
        _poses.push_back(start);
        _shown = pose.time / 1000.0 - Lag;
    }
    _poses.push_back(pose);
    _poses.back().rotation = pose.rotation.Normalized();
    _rests = rests;
    _newest = pose.time;
    _run = pose.run;
    _arrival = Time::Unscaled();
}

// Shows the mover's time with a slight delay. If poses are late, it waits at the last one, and then goes a
// little faster until it has caught up.
void NetworkTransform::Follow() {
    double onTime = _poses.back().time / 1000.0 + (Time::Unscaled() - _arrival) - Lag;
    double pace = std::clamp(1 + 2 * (onTime - _shown), 0.5, 4.0);
    _shown += double(Time::UnscaledDelta()) * pace;
    while (_poses.size() > 1 && _poses[1].time / 1000.0 <= _shown) _poses.pop_front();

    const SentPose& from = _poses[0];
    if (_poses.size() == 1) {
        _shown = from.time / 1000.0;
        Place(from.position, from.rotation, false);
        if (_rests) _poses.clear();
        return;
    }
    const SentPose& to = _poses[1];
    auto way = float(std::clamp((_shown - from.time / 1000.0) / ((to.time - from.time) / 1000.0), 0.0, 1.0));
    Place(Lerp(from.position, to.position, way), Slerp(from.rotation, to.rotation, way), false);
}
