// The menus' cursor: a pickaxe that swings with each click. Without a mouse it moves to whatever is selected.
#pragma once

#include "engine/objects/Tween.h"
#include "engine/ui/controls/Selectable.h"
#include "game/audio/SoundFX.h"

class InputDevice;

class PickaxeCursor : public Component {
    COMPONENT(PickaxeCursor, Component);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void LateUpdate() override;

private:
    void FollowMouse(const InputDevice& mouse);
    void FollowSelection();
    void KeepInView(RectTransform& control) const;
    static Selectable* Nearest(Vector2 pixel);
    void MoveTo(Vector2 pixel, float share);

    void Swing();
    void Strike();
    void Hold(bool holds);
    void Turn(float angle, float seconds, Ease ease, std::function<void()> done = {});

    // Set in content. Angles are in degrees, relative to the resting one.
    Ref<RectTransform> _pickaxe, _tip;
    float _restAngle = 0, _windupAngle = 28, _strikeAngle = -38, _holdAngle = -22;
    Ref<GameObject> _sparks;
    Sound _strikeSound;

    bool _navigating = false, _holding = false;
    float _angle = 0;
    Tween _turning;
};
