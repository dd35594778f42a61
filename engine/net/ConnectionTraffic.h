// What a connection sends and receives.
#pragma once

#include "engine/net/Blocks.h"
#include "engine/net/Connection.h"

struct Connection::Traffic {
    Outbox outbox;
    Inbox inbox;
    ByteBuffer held; // messages that wait until others have been sent before them

    explicit Traffic(size_t largestBlock) : inbox(largestBlock) {}
};
