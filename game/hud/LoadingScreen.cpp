#include "game/hud/LoadingScreen.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"

static PeerLocal<LoadingScreen> s_screen;

LoadingScreen& LoadingScreen::Current() { return *s_screen; }

void LoadingScreen::Show(std::string status) {
    NOT_BUILT("the loading screen's messages and spinner, and silence behind it");
    _visible = true;
    _progress = 0;
    _error.clear();
    _status = std::move(status);
}

void LoadingScreen::ShowError(std::string key) {
    _visible = true;
    _error = std::move(key);
    LogInfo("[LoadingScreen] {}", _error);
}

void LoadingScreen::Hide() { _visible = false; }
