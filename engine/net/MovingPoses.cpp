#include "engine/net/MovingPoses.h"

#include "engine/data/Wire.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/net/SessionMessages.h"
#include "engine/objects/Peer.h"

DESCRIBE_RECORD(SentPose, position, rotation, time, epoch, run)
DESCRIBE_RECORD(MovingPose, x, y, z, rotation, time, epoch, run)

namespace {
constexpr float WorldReach = 10'000; // metres from the middle, along each axis
constexpr float StepsInMetre = 1024;
constexpr int PartBits = 12, PartSteps = (1 << PartBits) - 1;
constexpr float LargestPart = 0.70710678f; // of all but a rotation's largest number
constexpr size_t LargestMessage = 1100;    // bytes that are sure to be sent in one piece

uint64_t Pack(Quaternion rotation) {
    const float numbers[] = {rotation.x, rotation.y, rotation.z, rotation.w};
    size_t largest = 0;
    for (size_t i = 1; i < 4; ++i)
        if (Abs(numbers[i]) > Abs(numbers[largest])) largest = i;
    uint64_t packed = largest;
    for (size_t i = 0; i < 4; ++i) {
        if (i == largest) continue;
        float part = (numbers[largest] < 0 ? -numbers[i] : numbers[i]) / LargestPart; // q and -q are the same
        packed = packed << PartBits | uint64_t(Clamp01(part * 0.5f + 0.5f) * PartSteps + 0.5f);
    }
    return packed;
}

Quaternion Unpack(uint64_t packed) {
    float numbers[4], rest = 1;
    size_t largest = packed >> 3 * PartBits & 3;
    for (size_t i = 4; i-- > 0;) {
        if (i == largest) continue;
        numbers[i] = (float(packed & PartSteps) / PartSteps * 2 - 1) * LargestPart;
        rest -= numbers[i] * numbers[i];
        packed >>= PartBits;
    }
    numbers[largest] = Sqrt(Max(rest, 0));
    return Quaternion(numbers[0], numbers[1], numbers[2], numbers[3]).Normalized();
}

struct Waiting {
    const Connection* except;
    std::vector<uint8_t> bytes;
};
PeerLocal<std::vector<Waiting>> s_waiting;
}

bool IsInWorld(Vector3 position) {
    return Abs(position.x) <= WorldReach && Abs(position.y) <= WorldReach && Abs(position.z) <= WorldReach;
}

MovingPose::MovingPose(const SentPose& pose)
    : x(RoundToInt(pose.position.x * StepsInMetre)), y(RoundToInt(pose.position.y * StepsInMetre)),
      z(RoundToInt(pose.position.z * StepsInMetre)), rotation(Pack(pose.rotation)), time(uint16_t(pose.time)),
      epoch(pose.epoch), run(pose.run) {}

SentPose MovingPose::Unpack(uint32_t now) const {
    return {Vector3(float(x), float(y), float(z)) / StepsInMetre, ::Unpack(rotation),
            now + uint32_t(int16_t(time - uint16_t(now))), epoch, run};
}

void MovingPoses::Add(const NetworkTransform& object, const MovingPose& pose, const Connection* except) {
    WireWriter writer;
    writer.VarUint(object.NetId());
    writer.Byte(object.Number());
    TypeOf<MovingPose>().Write(writer, &pose);
    s_waiting->push_back({except, std::move(writer.bytes)});
}

void MovingPoses::Send() {
    if (s_waiting->empty()) return;
    for (Connection* connection : NetworkServer::Connections()) {
        if (!connection->IsReady() || connection->IsLocal()) continue;
        WireWriter message;
        for (const Waiting& pose : *s_waiting) {
            if (pose.except == connection) continue;
            if (message.bytes.empty()) message.Fixed16(SessionMessage::Poses);
            message.Raw(pose.bytes);
            if (message.bytes.size() < LargestMessage) continue;
            connection->Write(message.bytes, Channel::Unreliable);
            message.bytes.clear();
        }
        if (!message.bytes.empty()) connection->Write(message.bytes, Channel::Unreliable);
    }
    s_waiting->clear();
}

void MovingPoses::Receive(WireReader& reader) {
    while (reader.Remaining()) {
        uint64_t netId = reader.VarUint();
        size_t number = reader.Byte();
        MovingPose pose;
        TypeOf<MovingPose>().Read(reader, &pose);
        NetworkIdentity* identity = netId <= UINT32_MAX ? NetworkClient::Find(uint32_t(netId)) : nullptr;
        if (!identity || number >= identity->Components().size())
            continue; // it has been removed here, or hasn't arrived yet
        if (auto* object = dynamic_cast<NetworkTransform*>(identity->Components()[number].Get()))
            object->Receive(pose.Unpack(NetworkTransform::Milliseconds()), false);
    }
}
