#include "game/hud/LoadingOverlay.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Screen.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/hud/LoadingScreen.h"

COMPONENT_CLASS(LoadingOverlay) { FIELDS(group, message, bar, barFill, fadeTime, barSpeed, errorDuration); }

static StartUp s_make(StartUp::HiddenObjects, "LoadingOverlay", [] {
    if (Peer::Current().options.headless) return;
    Instantiate(*Assets::LoadTemplate("Prefabs/Menus/LoadingOverlay")).Persist();
});

void LoadingOverlay::Update() {
    LoadingScreen& screen = LoadingScreen::Current();
    // The frame that loaded a scene was long, and would end the fading before it is seen.
    float step = Min(Time::UnscaledDelta(), 0.05f);
    group->alpha = screen.IsVisible() ? 1 : Max(group->alpha - step / fadeTime, 0);
    if (!screen.IsVisible()) return;
    Screen::Hide(); // what lies under it rests

    bool failed = !screen.Error().empty();
    _failedFor = failed ? _failedFor + step : 0;
    if (_failedFor > errorDuration) screen.Hide();
    const std::string& key = failed ? screen.Error() : screen.Status();
    if (message->Id() != key) message->SetKey(key);
    bar->SetActive(!failed);
    barFill->fillAmount = Min(barFill->fillAmount + barSpeed * step, screen.Progress());
}
