#include "game/settings/PlayerOptions.h"

#include "engine/objects/Peer.h"

static PeerLocal<PlayerOptions> s_options;

PlayerOptions& PlayerOptions::Current() { return *s_options; }
