#include "game/hud/LoadingOverlay.h"

#include "engine/data/Unicode.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Screen.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/events/EventSystem.h"
#include "game/audio/WorldAudioDucker.h"
#include "game/hud/AnimatedText.h"
#include "game/notices/LoadingScreen.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(LoadingOverlay) {
    FIELDS(group, status, message, spinner, bar, barFill, fadeTime, barSpeed, errorDuration);
}

static StartUp s_make(StartUp::HiddenObjects, "LoadingOverlay", [] {
    if (Peer::Current().options.headless) return;
    Instantiate(*Assets::LoadTemplate("Prefabs/Menus/LoadingOverlay")).Persist();
});

// For slow readers. A Chinese, Japanese or Korean letter says as much as two others.
static float ReadingSeconds(const std::string& text) {
    constexpr float Noticing = 1, EachLetter = 1 / 15.0f;
    float seconds = Noticing;
    for (char16_t letter : ToUtf16(text)) seconds += letter < 0x1100 ? EachLetter : 2 * EachLetter;
    return seconds;
}

void LoadingOverlay::Update() {
    LoadingScreen& screen = LoadingScreen::Current();
    // The frame that loaded a scene was long, and would finish the fade before anybody sees it.
    float step = Min(Time::UnscaledDelta(), 0.05f);
    Silence(screen.IsVisible());
    TakeInput(screen.IsVisible());
    group->alpha = screen.IsVisible() ? 1 : Max(group->alpha - step / fadeTime, 0);
    bool failed = screen.IsVisible() && !screen.Error().empty();
    _failedFor = failed ? _failedFor + step : 0;
    if (!screen.IsVisible()) return;
    Screen::Hide(); // everything behind it can rest

    const std::string& key = failed ? screen.Error() : screen.Status();
    if (failed && _failedFor > Max(errorDuration, ReadingSeconds(LocalizationManager::Get(key))))
        screen.Hide();
    if (status->Id() != key) status->SetKey(key);
    for (GameObject* part : {&message->gameObject, &*spinner, &*bar}) part->SetActive(!failed);
    if (!failed && std::exchange(_message, screen.Message()) != screen.Message())
        message->TransitionText(LocalizationManager::Get(_message), 0.3f, 0.02f);
    // It rocks, and now and then something inside knocks.
    float time = float(Time::Unscaled()), knock = Max(Sin(time * 1.3f), 0);
    spinner->transform.SetLocalRotation(
        Quaternion::Euler(0, 0, 7 * Sin(time * 2.6f) + 4 * knock * knock * Sin(time * 31)));
    barFill->fillAmount = Min(barFill->fillAmount + barSpeed * step, screen.Progress());
}

// Players who have read an error can close it. By now, the menu behind it has ignored the key.
void LoadingOverlay::LateUpdate() {
    LoadingScreen& screen = LoadingScreen::Current();
    if (!screen.Error().empty() && LoadingScreen::AsksToLeave()) screen.Hide();
}

// Further clicks must not hit anything behind it: in a menu, they might start or delete another world.
void LoadingOverlay::TakeInput(bool take) const {
    group->blocksRaycasts = take;
    if (EventSystem* events = EventSystem::Current()) events->sendsNavigation = !take;
}

// Each scene has its own soundscape.
void LoadingOverlay::Silence(bool silent) {
    constexpr float FadeOut = 0.25f, FadeIn = 0.6f;
    WorldAudioDucker* world = silent ? WorldAudioDucker::Instance() : nullptr;
    if (_silenced == world) return;
    if (world)
        world->Duck(*this, 0, 0, FadeOut);
    else
        _silenced->Release(*this, FadeIn);
    _silenced = world;
}
