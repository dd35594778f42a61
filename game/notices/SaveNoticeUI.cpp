#include "game/notices/SaveNoticeUI.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

COMPONENT_CLASS(SaveNoticeUI) {
    FIELDS(canvasGroup, slideRoot, hiddenOffset, slideDuration, holdSeconds, showSound);
}

void SaveNoticeUI::Awake() {
    *s_instance = this;
    _shownPosition = slideRoot->AnchoredPosition();
    Place(0);
}

void SaveNoticeUI::Show() {
    SaveNoticeUI* notice = Instance();
    if (!notice) return LogError("[SaveNoticeUI] Saved but no SaveNoticeUI in scene");
    notice->_showing.Stop();
    notice->_showing = notice->StartRoutine(notice->ShowForAWhile());
}

Routine SaveNoticeUI::ShowForAWhile() {
    SoundFX::Play(showSound);
    Slide(1);
    co_await RealSeconds{slideDuration + holdSeconds};
    Slide(0);
}

void SaveNoticeUI::Slide(float share) {
    CancelTweens(gameObject);
    StartTween(gameObject, _share, share, slideDuration, [this](float at) { Place(at); },
               {.ease = Ease::OutQuad, .realTime = true});
}

void SaveNoticeUI::Place(float share) {
    _share = share;
    canvasGroup->alpha = share;
    slideRoot->SetAnchoredPosition(_shownPosition + hiddenOffset * (1 - share));
}
