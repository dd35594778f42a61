// Poses of moving objects, soon followed by the next. They are up to half a millimetre or a fiftieth of a
// degree off. Everything that the server reports in one frame goes to each client in one message, at some 20
// bytes an object.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Quaternion.h"

class Connection;
class NetworkTransform;
class WireReader;

// Where an object was.
struct SentPose {
    Vector3 position;
    Quaternion rotation;
    uint32_t time = 0; // the mover's: milliseconds of the network clock
    uint8_t epoch = 0; // counts teleports and changes of owner,
    uint8_t run = 0;   // and how often the mover was enabled or reset
    RECORD(SentPose);
};

struct MovingPose {
    int x = 0, y = 0, z = 0;
    uint64_t rotation = 0; // three of its numbers; the fourth and largest follows from them
    uint16_t time = 0;     // the last bits
    uint8_t epoch = 0, run = 0;
    RECORD(MovingPose);

    MovingPose() = default;
    explicit MovingPose(const SentPose& pose);
    SentPose Unpack(uint32_t now) const;
};

struct MovingPoses {
    // On the server, for all clients except one.
    static void Add(const NetworkTransform& object, const MovingPose& pose, const Connection* except);
    static void Send();
    static void Receive(WireReader& reader); // on a client
};

// Physics can't handle anything farther away. Neither clients nor hosts can put anything there.
bool IsInWorld(Vector3 position);
