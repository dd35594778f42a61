#include "game/services/SteamManager.h"

#include "engine/objects/Peer.h"

static PeerLocal<PlayersPlatform*> s_platform;

PlayersPlatform* SteamManager::Platform() { return *s_platform; }
void SteamManager::SetPlatform(PlayersPlatform* platform) { *s_platform = platform; }
