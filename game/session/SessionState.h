// The parts of a session that outlive its network manager and its scenes. Only for the session's own files.
#pragma once

#include "engine/base/OrderedSet.h"
#include "engine/objects/Peer.h"

#include <string>

struct SessionState {
    std::string disconnectReasonKey; // for the next disconnect of the local client
    OrderedSet<std::string> kickedAddresses;
    OrderedSet<std::string> crewAddresses; // of the last guests
    bool closedToNewPlayers = false;
    bool serverStopping = false; // from the start of a server's stop until the next server's start

    static SessionState& Current();
};
