// How every peer shows it, based on its movement
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "game/audio/BotMotorLoop.h"
#include "game/creatures/beetles/Beetle.h"
#include "game/creatures/beetles/BeetleAnimator.h"

void Beetle::RememberPose() {
    _lastVisualPos = transform.Position();
    _lastVisualForward = transform.Forward();
}

// Works from the change in pose alone, so climbing, hopping and walking need no separate handling.
// Movement is measured in the plane of the body, which makes a climb down a steep side count as
// walking. delta is a divisor and must be above zero.
void Beetle::DriveAnimationFromMotion(float delta) {
    Vector3 up = transform.Up(), way = ProjectOnPlane(transform.Position() - _lastVisualPos, up);
    float turn = SignedAngle(_lastVisualForward, transform.Forward(), up);
    RememberPose();
    float settled = Approach(motionSmoothing, delta);
    _visualSpeed = Lerp(_visualSpeed, way.Length() / delta, settled);
    _visualYawRate = Lerp(_visualYawRate, turn / delta, settled);

    // When it turns on the spot, its feet have to run too.
    float footSpeed = _visualSpeed + pivotFootRadius * Abs(_visualYawRate) * DegToRad;
    // A walk of 1 is cruising speed. Turning on the spot at 180 degrees a second with a
    // pivotFootRadius of 0.1 moves the feet at about 0.31 units a second.
    float walk = footSpeed / cruiseSpeed;
    if (walkLoop) walkLoop->Drive(walk, !_limp);
    if (!animator) return;
    animator->SetWalkSpeed(walk);
    animator->SetTurn(_visualYawRate / turnRateForFullBend);
    animator->SetAgitation(Max(_agitation, agitationFromSpeed.Evaluate(walk)));
}

void Beetle::RpcFlinch() {
    // A limp beetle is left alone, or the tween back to its rest scale would undo the squashing.
    if (!squishRoot || _limp) return;
    CancelTweens(*squishRoot);
    StartTween(*squishRoot, _squishRest * hitSquashScale, _squishRest, hitRecoverySeconds,
               [root = squishRoot](Vector3 scale) { root->transform.SetLocalScale(scale); },
               {.ease = Ease::OutElastic});
    SoundFX::PlayAttached(hitSound, transform);
}

void Beetle::PlaySquish(bool atOnce) {
    if (!squishRoot) return;
    // A flinch may still be running on the same scale and would fight with this tween. The new one
    // starts from the current scale, so there is no jump.
    CancelTweens(*squishRoot);
    Transform& body = squishRoot->transform;
    Vector3 flat = _squishRest * squishScale;
    if (atOnce) return body.SetLocalScale(flat);
    StartTween(*squishRoot, body.LocalScale(), flat, squishDuration,
               [root = squishRoot](Vector3 scale) { root->transform.SetLocalScale(scale); },
               {.ease = Ease::OutCubic});
}
