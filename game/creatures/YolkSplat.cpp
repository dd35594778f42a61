/*
 * Keeps a splat stuck to a moving object or to a fixed place in the world. StickTo stores the pose
 * and starts the tweens; until then, LateUpdate does nothing. Afterwards it ages the splat, lets
 * it slide and rebuilds its pose, until it has shrunk away or lost what it follows.
 */
#include "game/creatures/YolkSplat.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/creatures/shapes/BlendShapes.h"

COMPONENT_CLASS(YolkSplat) {
    PRIVATE_FIELDS(landScale, landDuration, landEase, playerScale, spreadRenderer, spreadShapeName,
                   spreadDuration, spreadEase, slideSpeed, slideDistance, slideDelay, hold, playerHold,
                   shrink);
}

void YolkSplat::StickTo(Transform* follow, Vector3 localPosition, Quaternion localRotation, bool onPlayer) {
    _follow = follow ? &follow->gameObject : nullptr;
    // Remembers that there was something to follow, so LateUpdate can tell a vanished object from
    // a splat that belongs to the world.
    _follows = follow;
    _localPosition = localPosition, _localRotation = localRotation;
    _onPlayer = onPlayer;
    _size = transform.LocalScale() * (onPlayer ? Clamp(_playerScale, 0.05f, 1.0f) : 1);
    _stuck = true;
    StartTween(gameObject, Clamp(_landScale, 0.01f, 1.0f), 1, _landDuration,
               [this](float size) { _landed = size; }, {.ease = _landEase});
    Spread();
    ApplyPose();
}

void YolkSplat::Spread() {
    int shape = _spreadRenderer ? BlendShapes::Resolve(*_spreadRenderer, _spreadShapeName, "YolkSplat") : -1;
    if (shape < 0) return;
    StartTween(gameObject, 0.0f, 100, _spreadDuration,
               [this, shape](float weight) { _spreadRenderer->SetShape(shape, weight); },
               {.ease = _spreadEase});
}

void YolkSplat::LateUpdate() {
    if (!_stuck) return;
    float hold = _onPlayer ? _playerHold : _hold;
    _age += Time::Delta();
    // With a hold of 30 and a shrink of 2, it is at half size after 31 seconds and gone at 32. If
    // _shrink is 0, this returns before the division below.
    if ((_follows && !_follow) || _age >= hold + _shrink) return Destroy(gameObject);
    if (_age > hold) _left = 1 - (_age - hold) / _shrink;
    if (!_onPlayer && _age >= _slideDelay) Slide(Time::Delta());
    ApplyPose();
}

// Slower on flatter surfaces, and easing out towards the end
void YolkSplat::Slide(float delta) {
    constexpr float EaseOutFraction = 0.4f;
    Quaternion follow = _follow ? _follow->transform.Rotation() : Quaternion();
    Vector3 normal = follow * _localRotation * Vector3::Up(), down(0, -1, 0);
    // Down, with the part that points into the surface removed. Its length is 1 on a wall, about
    // 0.7 at 45 degrees, and 0 on a floor or ceiling.
    Vector3 way = down - normal * Dot(down, normal);
    float tilt = way.Length(), remaining = _slideDistance - _slid;
    if (tilt < 0.01f || remaining <= 0) return;
    // Full speed until the last 40 percent: of 0.15 metres, the last 0.06. With 0.03 left, it is
    // at half speed.
    float ease = Clamp01(remaining / Max(_slideDistance * EaseOutFraction, 0.0001f));
    float step = Min(delta * tilt * _slideSpeed * ease, remaining);
    _slid += step;
    // The step is in world space, so it is turned into the space of what it follows before it is
    // added.
    _localPosition = _localPosition + follow.Inverse() * (way / tilt * step);
}

void YolkSplat::ApplyPose() {
    if (_follow)
        transform.SetPose(_follow->transform.Position() + _follow->transform.Rotation() * _localPosition,
                          _follow->transform.Rotation() * _localRotation);
    else
        transform.SetPose(_localPosition, _localRotation);
    transform.SetLocalScale(_size * (_landed * _left));
}
