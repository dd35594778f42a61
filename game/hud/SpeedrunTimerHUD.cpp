#include "game/hud/SpeedrunTimerHUD.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/SpeedrunTimer.h"
#include "game/settings/Settings.h"

#include <cmath>

COMPONENT_CLASS(SpeedrunTimerHUD) { PRIVATE_FIELDS(root, text, pausedColor); }

void SpeedrunTimerHUD::Awake() {
    if (!_root)
        LogError("[SpeedrunTimerHUD] '{}' has no Root", gameObject.name);
    else if (_root.Get() == &gameObject)
        LogError("[SpeedrunTimerHUD] '{}' uses its own object as Root", gameObject.name);
    if (!_text) return LogError("[SpeedrunTimerHUD] '{}' has no Text", gameObject.name);
    _runningColor = _text->color;
}

void SpeedrunTimerHUD::Update() {
    if (!_root || _root.Get() == &gameObject || !_text) return;
    const Settings* settings = SettingsManager::Current();
    const SpeedrunTimer* timer = SpeedrunTimer::Instance();
    bool shows =
        settings && timer && settings->showSpeedrunTimer == 1 && (timer->Running() || timer->Elapsed() > 0);
    if (_root->IsActiveSelf() != shows) _root->SetActive(shows);
    if (!shows) return;
    if (double ms = std::floor(timer->Elapsed() * 1000); ms != _shownMs) {
        _shownMs = ms;
        _text->text = SpeedrunTimer::Format(timer->Elapsed());
    }
    _text->color = timer->Running() ? _runningColor : _pausedColor;
}
