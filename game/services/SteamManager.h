// The players' platform that this peer's program runs on.
#pragma once

class PlayersPlatform;

namespace SteamManager {
// None while it does not run.
PlayersPlatform* Platform();
void SetPlatform(PlayersPlatform* platform);
}
