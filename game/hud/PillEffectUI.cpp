#include "game/hud/PillEffectUI.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "game/player/Player.h"
#include "game/player/pills/PlayerPillEffects.h"

COMPONENT_CLASS(PillEffectUI) {
    FIELDS(canvasGroup, slideRoot, hiddenOffset, fadeDuration, nameText, descriptionText, durationText,
           appearSound);
}

void PillEffectUI::Awake() {
    _shownPosition = slideRoot->AnchoredPosition();
    Place(0);
}

void PillEffectUI::LateUpdate() {
    const Player* player = Player::Local();
    const PlayerPillEffects* effects = player ? player->GetPillEffects() : nullptr;
    std::optional<PillEffect> active = effects ? effects->Active() : std::nullopt;
    if (active) {
        if (active != _described) Describe(*active);
        int seconds = CeilToInt(effects->RemainingSeconds());
        if (std::exchange(_seconds, seconds) != seconds)
            durationText->text = fmt::format("{}:{:02}", seconds / 60, seconds % 60);
    }
    if (std::exchange(_isShown, bool(active)) != _isShown) Slide(_isShown);
}

void PillEffectUI::Describe(PillEffect effect) {
    _described = effect;
    const char* name = TypeOf<PillEffect>().Names()[size_t(effect)];
    nameText->SetKey(fmt::format("PillEffect_Name_{}", name));
    descriptionText->SetKey(fmt::format("PillEffect_Desc_{}", name));
}

void PillEffectUI::Slide(bool in) {
    if (in) SoundFX::Play(appearSound);
    CancelTweens(gameObject);
    StartTween(gameObject, _share, in ? 1 : 0, fadeDuration, [this](float at) { Place(at); },
               {.ease = Ease::OutQuad});
}

void PillEffectUI::Place(float share) {
    _share = share;
    canvasGroup->alpha = share;
    slideRoot->SetAnchoredPosition(_shownPosition + hiddenOffset * (1 - share));
}
