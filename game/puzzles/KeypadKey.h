// A key of a Keypad, pressed by hand.
#pragma once

#include "engine/math/Vector.h"
#include "game/audio/SoundFX.h"
#include "game/player/Interactable.h"

class Keypad;

class KeypadKey : public Interactable {
    COMPONENT(KeypadKey, Interactable);

public:
    int Digit() const { return digit; }
    bool IsClear() const { return clearKey; }
    void Bind(Keypad& keypad, int index);
    void PlayPress(); // on this peer

    bool UsesFreeHand() const override { return true; }
    std::string PromptKey() const override { return "Prompt_Press"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    // Set in the scene.
    int digit = 0;
    bool clearKey = false; // empties the entry instead
    Sound pressSound;
    Ref<GameObject> cap; // the moving part
    float pressDepth = 0.005f;
    float pressDuration = 0.06f, releaseDuration = 0.1f;

    Ref<Keypad> _keypad;
    int _index = -1;
    Vector3 _restLocalPos;
};
