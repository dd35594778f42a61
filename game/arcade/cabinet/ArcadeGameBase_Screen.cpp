// What every peer sees and hears of a cabinet, whatever its game.
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "game/arcade/cabinet/ArcadeCabinet.h"
#include "game/arcade/cabinet/ArcadeGameBase.h"
#include "game/words/LocalizationManager.h"

using LocalizedSyncedString::Pack, LocalizedSyncedString::MoneyArg;

void ArcadeGameBase::OnClientStart() {
    LocalizationManager::LanguageChanged().Remove(this);
    LocalizationManager::LanguageChanged().Add(this, [this] { ShowTexts(), RefreshHighScores(); });
    ShowTexts();
    RefreshHighScores();
    ShowPanels();
    UpdatePlayMusic();
}

void ArcadeGameBase::OnClientStop() { _music.Stop(); }

void ArcadeGameBase::OnStateFieldChanged(const State& before, const State& now) {
    ShowPanels();
    UpdatePlayMusic();
    if (now == State::GameOver) PlayResultSound();
    OnStateChanged(before, now);
}

void ArcadeGameBase::ShowTexts() {
    auto show = [](const Ref<UiText>& text, const std::string& packed) {
        if (text) text->text = LocalizedSyncedString::Localize(packed);
    };
    show(_cabinet->messageText, _message), show(_cabinet->idleStatusText, _idleStatus);
    show(_cabinet->leftReadyText, _leftStatus), show(_cabinet->rightReadyText, _rightStatus);
    show(_cabinet->prizeText, winReward > 0 ? Pack("Arcade_Prize_Money", {Cost(), MoneyArg(winReward)})
                                            : Pack("Arcade_Prize_List", {Cost()}));
    if (_cabinet->gameNameText) _cabinet->gameNameText->text = LocalizationManager::Get(gameNameKey);
}

void ArcadeGameBase::ShowPanels() {
    auto show = [](GameObject* object, bool shown) {
        if (object && object->IsActiveSelf() != shown) object->SetActive(shown);
    };
    bool isIdle = _state == State::Idle;
    show(_cabinet->idlePanel.Get(), isIdle);
    show(_cabinet->gameNameText ? &_cabinet->gameNameText->gameObject : nullptr, isIdle);
    show(_cabinet->highScorePanel.Get(), isIdle && !_highScores.Empty());
    show(_cabinet->leftIsYou.Get(), !IsSinglePlayer() && _left.IsOwn());
    show(_cabinet->rightIsYou.Get(), !IsSinglePlayer() && _right.IsOwn());
}

Vector3 ArcadeGameBase::AudioPosition() const {
    return (_cabinet->audioOrigin ? _cabinet->audioOrigin->transform : transform).Position();
}

void ArcadeGameBase::UpdatePlayMusic() {
    bool plays = _state == State::Playing && playMusic && !IsMuted();
    if (plays && !_music.IsPlaying())
        _music = SoundFX::PlayLoopAttached(playMusic, _cabinet->audioOrigin ? _cabinet->audioOrigin->transform
                                                                            : transform);
    if (!plays && _music.IsValid()) {
        _music.Stop(0.3f);
        _music = {};
    }
}

// Only the loser hears that sound.
void ArcadeGameBase::PlayResultSound() const {
    if (_result == 0) return;
    Winner winner = Winner(_result - 1);
    bool hasLost = (_left.IsOwn() && winner == Winner::Right) || (_right.IsOwn() && winner == Winner::Left);
    bool isTie = winner == Winner::Tie && _cabinet->tieSound;
    SoundFX::PlayAt(isTie     ? _cabinet->tieSound
                    : hasLost ? _cabinet->loseSound
                              : _cabinet->winSound,
                    AudioPosition());
}

void ArcadeGameBase::Flash(const Ref<UiImage>& image, Color color, float seconds) {
    if (!image) return;
    CancelTweens(image->gameObject);
    StartTween(image->gameObject, color.a, 0, seconds, [image, color](float alpha) {
        image->color = {color.r, color.g, color.b, alpha};
    });
}
