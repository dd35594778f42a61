/*
 * Turns three smoothed inputs (walk, turn and agitation) into blend shape weights once per frame.
 * Awake resolves the shape names to indices and draws random phases, or disables the component if
 * there is no mesh to drive. LateUpdate eases the inputs towards their targets, derives one
 * playback speed from agitation, and then drives legs, body, turn and the noise and pulse
 * channels. The legs have to go first: they advance the gait phase, engagement and wobble phase
 * that the body reads later in the same frame.
 */
#include "game/creatures/beetles/BeetleAnimator.h"

#include "engine/base/Log.h"
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/SkinnedMeshRenderer.h"

COMPONENT_CLASS(BeetleAnimator) {
    FIELDS(mesh, walkSmoothTime, turnSmoothTime, agitationSmoothTime, speedAtRest, speedAtFull, speedBias,
           legShapeNames, strideRate, strideAtCreep, strideAtFullWalk, legPhaseOffset, reverseGait,
           stepProfile, stopFadeSpeed, strideWobble, strideWobbleSpeed, bodyShapeName, breathAmplitudeAtRest,
           breathAmplitudeAtFull, breathRate, breathSpeedResponse, breathVariation, breathProfile,
           bounceAmplitude, bounceCyclesPerStride, bounceProfile, leftShapeName, rightShapeName,
           turnBendAmount, turnResponse, invertTurn, sway, antenna1, antenna2, mouth);
}

void BeetleAnimator::Awake() {
    if (!mesh || !mesh->mesh) {
        LogError("BeetleAnimator on '{}' has no SkinnedMeshRenderer with a mesh", gameObject.name);
        return SetEnabled(false);
    }
    auto resolve = [this](const std::string& name) {
        return BlendShapes::Resolve(*mesh, name, "BeetleAnimator");
    };
    for (const std::string& name : legShapeNames) _legs.push_back(resolve(name));
    _left = resolve(leftShapeName), _right = resolve(rightShapeName), _body = resolve(bodyShapeName);
    Random random{uint32_t(InstanceId())}; // no two walk in step
    _wobbleSeed = random.Float(0, 1000), _gaitPhase = random.Value(), _wobblePhase = random.Float(0, 1000);
    _breathSeed = random.Float(0, 1000), _breathPhase = random.Value();
    sway.Initialize(resolve, random);
    antenna1.Initialize(resolve, random);
    antenna2.Initialize(resolve, random);
    mouth.Initialize(resolve, random);
}

void BeetleAnimator::LateUpdate() {
    float delta = Time::Delta();
    if (delta <= 0) return;
    _walk.Follow(walkSmoothTime, delta);
    _turn.Follow(turnSmoothTime, delta);
    _agitation.Follow(agitationSmoothTime, delta);
    float agitation = Clamp01(_agitation.now);
    // Geometric rather than linear, so equal steps of agitation multiply the speed by equal
    // factors. With the defaults 1, 8 and a bias of 1, agitation 0.5 gives 8^0.5, about 2.8, not
    // 4.5. speedAtRest is a divisor and must not be zero.
    float speed = speedAtRest * Pow(speedAtFull / speedAtRest, Pow(agitation, speedBias));
    DriveLegs(delta);
    DriveBody(delta, speed);
    DriveTurn(delta, speed);
    BlendShapes::Apply(*mesh, antenna1.shapeIndex, antenna1.Evaluate(delta, speed, agitation));
    BlendShapes::Apply(*mesh, antenna2.shapeIndex, antenna2.Evaluate(delta, speed, agitation));
    BlendShapes::Apply(*mesh, mouth.shapeIndex, mouth.Evaluate(delta, speed, agitation));
}

void BeetleAnimator::DriveLegs(float delta) {
    _gaitPhase = Repeat(_gaitPhase + (reverseGait ? -1 : 1) * strideRate * delta * _walk.now, 1);
    // Fades the stride out near standstill, so the legs come to rest instead of freezing in
    // mid-step. With the default 0.12, a walk of 0.06 leaves half the amplitude.
    _gaitEngagement = SmoothStep(0, 1, _walk.now / stopFadeSpeed);
    _wobblePhase += strideWobbleSpeed * delta;
    float amplitude = _gaitEngagement * Lerp(strideAtCreep, strideAtFullWalk, _walk.now);
    for (size_t i = 0; i < _legs.size(); ++i) {
        // Each shape lags the one before it by legPhaseOffset. Five shapes at 0.2 sit at 0, 0.2,
        // 0.4, 0.6 and 0.8 of a cycle, which spreads the wave evenly.
        float step = stepProfile.Evaluate(Repeat(_gaitPhase - legPhaseOffset * float(i), 1));
        float wobble = 2 * GradientNoise(_wobblePhase + _wobbleSeed, float(i) * 5.17f) - 1;
        BlendShapes::Apply(*mesh, _legs[i], amplitude * step * (1 + strideWobble * wobble));
    }
}

void BeetleAnimator::DriveBody(float delta, float speed) {
    // At speed 8 with the default response of 0.5 the factor is 1 + 7 * 0.5 = 4.5, so 0.28 breaths
    // a second become 1.26.
    _breathPhase = Repeat(_breathPhase + breathRate * delta * (1 + (speed - 1) * breathSpeedResponse), 1);
    float wobble = 2 * GradientNoise(_wobblePhase + _breathSeed, 3.7f) - 1;
    float breath = breathProfile.Evaluate(_breathPhase) * (1 + breathVariation * wobble) *
                   Lerp(breathAmplitudeAtRest, breathAmplitudeAtFull, _agitation.now);
    // Tied to the gait phase, so the bounce keeps step with the legs and runs backwards with them.
    // bounceCyclesPerStride should be a whole number: at 4.5 the bounce would jump from the middle
    // of its curve to the start whenever the gait phase wraps.
    float bounce = bounceProfile.Evaluate(Repeat(_gaitPhase * bounceCyclesPerStride, 1)) * bounceAmplitude *
                   _walk.now * _gaitEngagement;
    BlendShapes::Apply(*mesh, _body, breath + bounce);
}

void BeetleAnimator::DriveTurn(float delta, float speed) {
    // The curve sees only the size of the turn and the sign is put back afterwards, so left and
    // right respond alike. With the linear default, a turn of -0.5 gives -42.5.
    float bend = Sign(_turn.now) * turnResponse.Evaluate(Abs(_turn.now)) * turnBendAmount;
    if (invertTurn) bend = -bend;
    bend += sway.EvaluateSigned(delta, speed, _agitation.now);
    BlendShapes::Apply(*mesh, _right, bend);
    BlendShapes::Apply(*mesh, _left, -bend);
}
