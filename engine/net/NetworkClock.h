// The clock that all peers of a session share: the server's real seconds since its start.
#pragma once

#include "engine/net/Message.h"

class Connection;
class WireReader;

namespace Network {
// On a client, an estimate of the server's clock. It glides, and never runs backwards.
double Time();
// When something that is sent now will arrive.
double PredictedTime();
bool TimeIsKnown();

// The time of a client's request: its timestamp if that is within the last second, otherwise now.
double RequestTime(double stamp);
}

class NetworkClock {
public:
    static void Reset();
    static void Receive(Connection& from, MessageId id, WireReader& reader);
    static void SendPings();
    static void Advance();
};
