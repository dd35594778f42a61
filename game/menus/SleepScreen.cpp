#include "game/menus/SleepScreen.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Screen.h"
#include "game/broadcast/music/MusicSource.h"
#include "game/daycycle/BreakManager.h"
#include "game/hud/HudCurtain.h"
#include "game/hud/LayeredFade.h"
#include "game/notices/ViewCover.h"

#include <algorithm>

COMPONENT_CLASS(SleepScreen) { PRIVATE_FIELDS(root, fade, music, lingerSeconds, chillAlpha); }

static ViewCover s_cover(&SleepScreen::IsCovering);

bool SleepScreen::IsCovering() { return *s_instance && (*s_instance)->_root->IsActive(); }

void SleepScreen::Awake() {
    *s_instance = this;
    SnapDown();
}

void SleepScreen::Update() {
    bool isOpaque = _fade->layers.front().front()->alpha >= 1;
    if (_root->IsActive() && isOpaque) Screen::Hide(); // everything behind it can rest
}

float SleepScreen::Request(const Component* owner) {
    SleepScreen* screen = Instance();
    if (!screen) return 0;
    std::vector<const Component*>& claims = screen->_claims;
    if (std::find(claims.begin(), claims.end(), owner) == claims.end()) claims.push_back(owner);
    screen->_goingDown.Stop();
    return screen->_up ? 0 : screen->GoUp();
}

void SleepScreen::Release(const Component* owner, bool linger) {
    SleepScreen* screen = Instance();
    if (!screen) return;
    std::erase(screen->_claims, owner);
    if (!screen->_claims.empty() || !screen->_up) return;
    screen->_up = false;
    if (!screen->IsActive()) return screen->SnapDown();
    screen->_goingDown = screen->StartRoutine(screen->GoDown(linger ? screen->_lingerSeconds : 0));
}

float SleepScreen::GoUp() {
    _up = true;
    _root->SetActive(true);
    if (_music) _music->SetPlaying(true);
    for (const auto& layer : _fade->layers)
        for (const Ref<CanvasGroup>& group : layer)
            _fade->SetPeak(group, BreakManager::IsChill() ? _chillAlpha : 1);
    HudCurtain::Draw(HudCurtain::Sleep, BreakManager::IsChill()); // it would be seen through the cover
    return _fade->FadeIn();
}

Routine SleepScreen::GoDown(float grace) {
    if (grace > 0) co_await RealSeconds{grace};
    if (_music) _music->SetPlaying(false);
    HudCurtain::Draw(HudCurtain::Sleep, false);
    co_await RealSeconds{_fade->FadeOut()};
    _root->SetActive(false);
}

void SleepScreen::SnapDown() {
    _claims.clear();
    _up = false;
    if (_music) _music->SetPlaying(false);
    if (_fade) _fade->Snap(false);
    if (_root) _root->SetActive(false);
}
