// The clock that all peers of a session share: the server's real seconds since its start.
#pragma once

#include "engine/net/Message.h"

class Connection;
class WireReader;

namespace Network {
// On a client, the estimate of the server's clock at this moment. It glides and never runs back.
double Time();
// When something that is sent now arrives.
double PredictedTime();
bool TimeIsKnown();

// The time of a client's request: its stamp if that lies in the last second before now, else now.
double RequestTime(double stamp);
}

class NetworkClock {
public:
    static void Reset();
    static void Receive(Connection& from, MessageId id, WireReader& reader);
    static void SendPings();
    static void Advance();
};
