// Makes an element breakable: each hit cracks it, and the last one breaks it to pieces and does what the button is
// for. Left alone, it heals.
#pragma once

#include "engine/objects/SceneEvent.h"
#include "engine/objects/Tween.h"
#include "engine/ui/controls/Selectable.h"
#include "game/audio/SoundFX.h"

class ButtonCracks;

class UIShatter : public Component, public PointerDownHandler, public SubmitHandler {
    COMPONENT(UIShatter, Component);

public:
    SceneEvent onShatter; // handlers are bound in content
    Event<> shattered;

    void OnPointerDown(PointerEvent& event) override;
    void OnSubmit(SubmitEvent& event) override;
    void ShatterNow(); // however many hits it has taken
    void Reassemble();

    bool IsUsable() const;

protected:
    void Awake() override;
    void OnEnable() override { Reassemble(); }
    void Update() override;

private:
    Vector2 Middle() const; // on the screen
    void Hit(Vector2 pixel);
    void Shatter(Vector2 pixel);
    void Shake();
    void Crack(float amount, float seconds);

    // Set in content.
    int _hitsToShatter = 3;
    float _healDelay = 5, _healDuration = 0.5f; // seconds
    float _shakeDistance = 10, _shakeDuration = 0.25f;
    Ref<ButtonCracks> _cracks;
    Ref<GameObject> _dust;
    Sound _crackSound, _shatterSound, _healSound;

    Ref<Selectable> _selectable;
    int _hits = 0;
    bool _isShattered = false;
    double _lastHit = 0;
    std::vector<Ref<Graphic>> _hidden; // while it is broken
    Tween _shaking, _cracking;
    Vector2 _rest; // position while nothing shakes it
};
