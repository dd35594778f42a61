// Messages between a host's server and its own client. None are handled inside the send: they wait, in order,
// until the running hook, handler, routine step or callback has returned, and are handled before other game
// code runs.
#pragma once

#include "engine/net/Connection.h"

class OwnClientQueue {
public:
    static void Add(Connection::Side to, std::span<const uint8_t> message);
    static void Clear();

private:
    static void Empty();
    friend struct OwnClientFrame;
};
