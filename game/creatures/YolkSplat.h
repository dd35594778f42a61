// Yolk on a wall, or on somebody. It spreads, slides down a little, and dries up.
#pragma once

#include "engine/math/Ease.h"
#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class SkinnedMeshRenderer;

class YolkSplat : public Component {
    COMPONENT(YolkSplat, Component);

public:
    // The pose is relative to what it follows, or to the world if it follows nothing.
    void StickTo(Transform* follow, Vector3 localPosition, Quaternion localRotation, bool onPlayer);

protected:
    void LateUpdate() override;

private:
    void Spread();
    void Slide(float delta);
    void ApplyPose();

    // Set by the template
    float _landScale = 0.25f, _landDuration = 0.18f; // it pops into view
    Ease _landEase = Ease::OutBack;
    float _playerScale = 0.75f;
    Ref<SkinnedMeshRenderer> _spreadRenderer;
    std::string _spreadShapeName = "spread";
    float _spreadDuration = 8;
    Ease _spreadEase = Ease::OutCubic;
    float _slideSpeed = 0.02f, _slideDistance = 0.15f, _slideDelay = 0.5f;
    float _hold = 30, _playerHold = 8, _shrink = 2;

    bool _stuck = false, _follows = false, _onPlayer = false;
    Ref<GameObject> _follow;
    Vector3 _localPosition, _size;
    Quaternion _localRotation;
    float _age = 0, _slid = 0, _landed = 1, _left = 1; // the last two scale its size
};
