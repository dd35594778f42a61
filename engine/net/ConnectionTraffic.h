// What a connection sends and receives.
#pragma once

#include "engine/net/Blocks.h"
#include "engine/net/Connection.h"

struct Connection::Traffic {
    Outbox outbox;
    Inbox inbox;
    ByteBuffer held; // messages that have to wait until others have been sent

    explicit Traffic(size_t largestBlock) : inbox(largestBlock) {}
};
