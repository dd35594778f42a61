#include "game/menus/SleepScreen.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/audio/music/MusicSource.h"
#include "game/daycycle/BreakManager.h"
#include "game/hud/ViewCover.h"

#include <algorithm>

COMPONENT_CLASS(SleepScreen) {
    PRIVATE_FIELDS(root, rootGroup, music, fadeSeconds, lingerSeconds, chillAlpha);
}

static PeerLocal<Ref<SleepScreen>> s_instance;
static ViewCover s_cover(&SleepScreen::IsCovering);

bool SleepScreen::IsCovering() { return *s_instance && (*s_instance)->_root->IsActive(); }

void SleepScreen::Awake() {
    *s_instance = this;
    SnapDown();
}

float SleepScreen::Request(const Component* owner) {
    SleepScreen* screen = s_instance->Get();
    if (!screen) return 0;
    std::vector<const Component*>& claims = screen->_claims;
    if (std::find(claims.begin(), claims.end(), owner) == claims.end()) claims.push_back(owner);
    screen->_goingDown.Stop();
    return screen->_up ? 0 : screen->GoUp();
}

void SleepScreen::Release(const Component* owner, bool linger) {
    SleepScreen* screen = s_instance->Get();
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
    Fade(BreakManager::IsChill() ? _chillAlpha : 1);
    return _fadeSeconds;
}

Routine SleepScreen::GoDown(float grace) {
    if (grace > 0) co_await RealSeconds{grace};
    if (_music) _music->SetPlaying(false);
    Fade(0);
    co_await RealSeconds{_fadeSeconds};
    _root->SetActive(false);
}

void SleepScreen::SnapDown() {
    _claims.clear();
    _up = false;
    _fade.Cancel();
    if (_music) _music->SetPlaying(false);
    if (_rootGroup) _rootGroup->alpha = 0;
    if (_root) _root->SetActive(false);
}

void SleepScreen::Fade(float alpha) {
    _fade.Cancel();
    _fade = StartTween(gameObject, _rootGroup->alpha, alpha, _fadeSeconds,
                       [this](float value) { _rootGroup->alpha = value; },
                       {.ease = Ease::InOutQuad, .realTime = true});
}
