#include "game/menus/MainMenuController.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/services/Desktop.h"
#include "engine/services/PlayersPlatform.h"
#include "game/menus/UIShatter.h"
#include "game/services/SteamManager.h"

COMPONENT_CLASS(MainMenuController) {
    PRIVATE_FIELDS(mainPanel, hostPanel, scrapPanel, joinPanel, settingsPanel, controlsPanel,
                   leaderboardsPanel, logo, blackout, waitingEgg, reviewButton, reviewUrl, steadyFrameSeconds,
                   steadyForSeconds, maxBlackoutHoldSeconds, blackoutInSeconds, blackoutOutSeconds);
    OPERATION(ShowMain);
    OPERATION(ShowHost);
    OPERATION(ShowJoin);
    OPERATION(ShowSettings);
    OPERATION(ShowControls);
    OPERATION(ShowLeaderboards);
    OPERATION(OpenSteamReview);
    OPERATION(Quit);
}

static PeerLocal<bool> s_hasRevealed;

bool MainMenuController::HasRevealed() { return *s_hasRevealed; }

void MainMenuController::Awake() {
    Super::Awake();
    *s_hasRevealed = false;
    _blackout->gameObject.SetActive(true);
    _blackout->alpha = 1;
    _reviewButton->SetActive(!_reviewUrl.empty());
}

void MainMenuController::Start() {
    SnapTo(_mainPanel);
    StartRoutine(Reveal());
}

void MainMenuController::Update() {
    if (PressedPause()) _current == _scrapPanel ? ShowHost() : void(GoBack());
}

Routine MainMenuController::Reveal() {
    float held = 0, steady = 0;
    while (steady < _steadyForSeconds && held < _maxBlackoutHoldSeconds) {
        co_await NextFrame{};
        float frame = Time::UnscaledDelta();
        held += frame;
        steady = frame <= _steadyFrameSeconds ? steady + frame : 0;
    }
    if (_quitting) co_return;
    *s_hasRevealed = true;
    FadeBlackout(0, _blackoutInSeconds);
}

void MainMenuController::FadeBlackout(float alpha, float seconds) {
    GameObject& cover = _blackout->gameObject;
    CancelTweens(cover);
    _blackout->blocksRaycasts = alpha > 0;
    StartTween(cover, _blackout->alpha, alpha, seconds, [this](float now) { _blackout->alpha = now; },
               {.ease = Ease::InOutSine, .realTime = true});
}

void MainMenuController::OnPanelShown(CanvasGroup& target, bool instant) {
    bool show = _settingsPanel != &target && _controlsPanel != &target && _leaderboardsPanel != &target;
    if (std::exchange(_logoShown, show) == show) return;
    if (show)
        for (UIShatter* letter : _logo->gameObject.GetAllInChildren<UIShatter>()) letter->Reassemble();
    CancelTweens(_logo->gameObject);
    StartTween(_logo->gameObject, _logo->alpha, show ? 1.0f : 0.0f, instant ? 0 : _fadeDuration,
               [this](float now) { _logo->alpha = now; }, {.ease = _ease, .realTime = true});
}

void MainMenuController::OpenSteamReview() {
    PlayersPlatform* platform = SteamManager::Platform();
    if (platform && platform->HasOverlay()) return platform->OpenWebPage(_reviewUrl);
    Desktop::OpenInBrowser((platform ? "steam://openurl/" : "") + _reviewUrl);
}

void MainMenuController::Quit() {
    if (std::exchange(_quitting, true)) return;
    _waitingEgg->SetActive(false);
    StartRoutine(DarkenAndQuit());
}

Routine MainMenuController::DarkenAndQuit() {
    FadeBlackout(1, _blackoutOutSeconds);
    co_await RealSeconds{_blackoutOutSeconds};
    Peer::Current().RequestQuit();
}
