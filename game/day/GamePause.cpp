#include "game/day/GamePause.h"

#include "engine/audio/Audio.h"
#include "engine/base/Log.h"
#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"

namespace {
struct PauseState {
    bool paused = false;
    double pausedAt = 0, total = 0; // on the network clock, which keeps running
};
PeerLocal<PauseState> s_state;

StartUp s_newScene(StartUp::Reset, "GamePause", [] {
    Scenes::ActiveChanged().AddStatic(&s_newScene, [](Scene&) {
        GamePause::Resume();
        s_state->total = 0;
    });
});
}

namespace GamePause {

void Pause() {
    if (IsPaused()) return;
    if (!NetworkServer::IsActive() || NetworkServer::IsListening())
        return LogError("[GamePause] pause refused: only an offline session can pause");
    s_state->paused = true;
    s_state->pausedAt = Network::Time();
    Time::SetScale(0);
    Audio::SetPaused(true);
}

void Resume() {
    if (!IsPaused()) return;
    s_state->total = PausedSeconds();
    s_state->paused = false;
    Time::SetScale(1);
    Audio::SetPaused(false);
}

bool IsPaused() { return s_state->paused; }

double PausedSeconds() { return s_state->total + (IsPaused() ? Network::Time() - s_state->pausedAt : 0); }
}

double GameTime::Now() { return Network::Time() - GamePause::PausedSeconds(); }
