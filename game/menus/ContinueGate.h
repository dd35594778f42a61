// Below the night's results: a key that speeds them up. Once they have been shown, each player holds it to continue,
// and sees how many others have.
#pragma once

#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/SoundFX.h"

class InputAction;
class LocalizedText;

class ContinueGate : public Component {
    COMPONENT(ContinueGate, Component);

public:
    Ref<CanvasGroup> group;
    Ref<UiImage> fill;
    Ref<UiText> countText, controlText;
    Ref<LocalizedText> hint;
    Sound confirmSound, readySound, holdLoop;
    float holdDuration = 1.2f;

    static bool IsHurried(); // in this frame; other keys that people try first count too
    void Hide();
    void OfferHurry();
    void Open();

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override { _loop.Stop(); }

private:
    static InputAction* Action();
    void Confirm();
    void Refresh();

    bool _open = false, _ready = false;
    bool _ownIsNew = false; // the next rise of the count is this player's own
    float _held = 0;        // 0 to 1
    int _shownCount = 0;
    SoundHandle _loop;
};
