// Where tips slide in, one after another. A tip stays longer if the player couldn't read it, being asleep, limp or in
// the menu.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"
#include "game/notices/Tips.h"

class CanvasGroup;
class LocalizedText;
class RectTransform;

class TipPanel : public Component, public Singleton<TipPanel> {
    COMPONENT(TipPanel, Component);

public:
    Ref<CanvasGroup> canvasGroup;
    Ref<RectTransform> slideRoot;
    Ref<LocalizedText> label;
    Vector2 hiddenOffset{500, 0};
    Vector2 positionAtScreen{-16, 4}; // from the view's lower right corner
    float widthAtScreen = 258;        // beside the screen, however long a tip is
    float slideDuration = 0.4f, holdSeconds = 10, gapSeconds = 0.75f;
    Sound showSound;

    static bool CanRead();    // the local player: not while asleep or limp, or behind a menu
    static bool IsAtScreen(); // the local player: sees no other notices there
    bool IsFree() const;      // for a tip that would be read at once
    float DisplaySeconds() const { return 2 * slideDuration + holdSeconds; }
    void Withdraw(const std::string& key, const std::string& who);

protected:
    void Awake() override;
    void Update() override;

private:
    void Show(Tips::Tip tip);
    void Hide();
    void SlideIn();
    void Slide(float alpha, Vector2 position);

    Tips::Tip _tip; // the last one
    Vector2 _usualPosition, _shownPosition;
    float _usualWidth = 0;
    bool _showing = false, _isAtScreen = false;
    double _hideAt = 0, _nextAllowedAt = 0; // real time
    Tween _slide;
};
