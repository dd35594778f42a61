#include "game/notices/TipPanel.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/notices/ViewCover.h"
#include "game/player/Player.h"
#include "game/words/LocalizedText.h"

COMPONENT_CLASS(TipPanel) {
    FIELDS(canvasGroup, slideRoot, label, hiddenOffset, positionAtScreen, widthAtScreen, slideDuration,
           holdSeconds, gapSeconds, showSound);
}

bool TipPanel::CanRead() {
    const Player* player = Player::Local();
    const Canvas* canvas = Instance() ? Instance()->slideRoot->RootCanvas() : nullptr;
    bool isHidden = canvas && canvas->forcedOff;
    return player && !isHidden && !player->IsAsleep() && !player->IsRagdolled() && !ViewCover::IsAnyUp();
}

bool TipPanel::IsAtScreen() { return Player::IsAtScreen(); }

void TipPanel::Awake() {
    if (!canvasGroup || !slideRoot || !label) {
        LogError("[TipPanel] '{}' has no canvas group, slide root or label", gameObject.name);
        return SetEnabled(false);
    }
    if (!IsEnabled()) return LogError("[TipPanel] '{}' is disabled in the scene", gameObject.name);
    _usualPosition = _shownPosition = slideRoot->AnchoredPosition();
    slideRoot->SetAnchoredPosition(_shownPosition + hiddenOffset);
    _usualWidth = slideRoot->size->x;
    canvasGroup->alpha = 0;
    canvasGroup->interactable = canvasGroup->blocksRaycasts = false;
    *s_instance = this;
}

bool TipPanel::IsFree() const { return !_showing && CanRead() && Time::Unscaled() >= _nextAllowedAt; }

void TipPanel::Update() {
    double now = Time::Unscaled();
    bool canRead = CanRead();
    if (_showing && _isAtScreen != IsAtScreen()) {
        if (IsAtScreen()) Tips::PutBack(_tip);
        Hide();
    } else if (_showing && canRead && Tips::HasAnswer()) {
        // A tip that was hardly read comes again.
        if (_hideAt - now > double(holdSeconds) / 2) Tips::PutBack(_tip);
        Hide();
        _nextAllowedAt = now;
    } else if (_showing && !canRead) {
        _hideAt += double(Time::UnscaledDelta());
    } else if (_showing && now >= _hideAt) {
        Hide();
    } else if (IsFree()) {
        if (auto tip = Tips::TakeNext()) Show(std::move(*tip));
    }
}

void TipPanel::Show(Tips::Tip tip) {
    _tip = std::move(tip);
    label->gameObject.Get<UiText>()->readsTags = _tip.who.empty(); // a player's name might look like a tag
    label->SetKey(_tip.key, {_tip.who});
    _showing = true;
    _hideAt = Time::Unscaled() + double(slideDuration + holdSeconds);
    SoundFX::Play(showSound);
    SlideIn();
}

void TipPanel::Withdraw(const std::string& key, const std::string& who) {
    if (_showing && label->Id() == key && (who.empty() || _tip.who == who)) Hide();
}

// Below a screen, so that the player can keep working there.
void TipPanel::SlideIn() {
    _isAtScreen = IsAtScreen();
    Vector2 corner(1, _isAtScreen ? 0.0f : 1.0f);
    slideRoot->anchorMin = corner, slideRoot->anchorMax = corner, slideRoot->pivot = corner;
    _shownPosition = _isAtScreen ? positionAtScreen : _usualPosition;
    slideRoot->size = {_isAtScreen ? widthAtScreen : _usualWidth, slideRoot->size->y};
    slideRoot->SetAnchoredPosition(_shownPosition + hiddenOffset);
    Slide(1, _shownPosition);
}

void TipPanel::Hide() {
    _showing = false;
    _nextAllowedAt = Time::Unscaled() + double(slideDuration + gapSeconds);
    Slide(0, _shownPosition + hiddenOffset);
}

void TipPanel::Slide(float alpha, Vector2 position) {
    _slide.Cancel();
    _slide = StartTween(gameObject, slideDuration,
                        [this, alpha, position, fromAlpha = canvasGroup->alpha,
                         from = slideRoot->AnchoredPosition()](float share) {
                            canvasGroup->alpha = Lerp(fromAlpha, alpha, share);
                            slideRoot->SetAnchoredPosition(from + (position - from) * share);
                        },
                        {.ease = Ease::OutQuad, .realTime = true});
}
