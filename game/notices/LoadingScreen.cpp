#include "game/notices/LoadingScreen.h"

#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "engine/math/Random.h"
#include "engine/objects/Peer.h"

static PeerLocal<LoadingScreen> s_screen;

LoadingScreen& LoadingScreen::Current() { return *s_screen; }

void LoadingScreen::Show(std::string status) {
    constexpr int Tips = 14;
    std::string last = _message;
    while (_message == last) _message = fmt::format("Loading_Tip_{}", Dice().Int(0, Tips));
    if (status == "Loading_Leaving") _message = "Loading_Leaving_0";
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

bool LoadingScreen::AsksToLeave() {
    const Input& input = Input::Current();
    const InputDevice* pad = input.Latest("Gamepad");
    return input.WasPressed(Key::Escape) ||
           (pad && (pad->Find("start")->WasPressed() || pad->Find("buttonEast")->WasPressed()));
}
