/*
 * Turns one agitation value into blend shape weights every frame. LateUpdate smooths the
 * agitation, derives a common speed from it, and hands both to the body wave, mouth, bend and
 * tail. Awake must resolve the shape names to indices first; without a mesh it turns the component
 * off instead.
 */
#include "game/creatures/GrubAnimator.h"

#include "engine/base/Log.h"
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/SkinnedMeshRenderer.h"

COMPONENT_CLASS(GrubAnimator) {
    FIELDS(mesh, agitation, agitationSmoothTime, speedAtRest, speedAtFull, speedBias, bodyShapeNames,
           bodyWaveSpeed, bodyAmplitudeAtRest, bodyAmplitudeAtFull, bodySegmentOffset, reverseWave,
           bodyPulseProfile, bodyAmplitudeAlongBody, bodyWobble, bodyWobbleSpeed, mouth, bend, tail,
           explodeShapeName);
}

void GrubAnimator::Awake() {
    if (!mesh || !mesh->mesh) {
        LogError("GrubAnimator on '{}' has no SkinnedMeshRenderer with a mesh", gameObject.name);
        return SetEnabled(false);
    }
    auto resolve = [this](const std::string& name) {
        return BlendShapes::Resolve(*mesh, name, "GrubAnimator");
    };
    for (const std::string& name : bodyShapeNames) _body.push_back(resolve(name));
    Random random{uint32_t(InstanceId())}; // each writhes in its own way
    _wobbleSeed = random.Float(0, 1000), _bodyPhase = random.Value(), _wobblePhase = random.Float(0, 1000);
    mouth.Initialize(resolve, random);
    bend.Initialize(resolve, random);
    tail.Initialize(resolve, random);
    _explode = resolve(explodeShapeName);
    // Starts at the present agitation, so that it doesn't ease up from 0.
    _smoothed = Clamp01(agitation);
}

void GrubAnimator::LateUpdate() {
    float delta = Time::Delta();
    if (delta <= 0) return;
    _smoothed = SmoothDamp(_smoothed, Clamp01(agitation), _velocity, agitationSmoothTime, delta);
    // Grows by ratio rather than by equal steps: from 1 to 10, half agitation gives about 3.2, not
    // 5.5. Neither speed may be 0.
    float speed = speedAtRest * Pow(speedAtFull / speedAtRest, Pow(Clamp01(_smoothed), speedBias));
    DriveBody(delta, speed);
    BlendShapes::Apply(*mesh, mouth.shapeIndex, mouth.Evaluate(delta, speed, _smoothed));
    BlendShapes::Apply(*mesh, bend.shapeIndex, bend.Evaluate(delta, speed, _smoothed));
    BlendShapes::Apply(*mesh, tail.shapeIndex, tail.Evaluate(delta, speed, _smoothed));
    // Explode skips the smoothing, as the burst is too short for it.
    BlendShapes::Apply(*mesh, _explode, Explode * 100);
}

void GrubAnimator::DriveBody(float delta, float speed) {
    // The phase is added up frame by frame, so a change of speed doesn't make the wave jump.
    _bodyPhase = Repeat(_bodyPhase + (reverseWave ? -1 : 1) * bodyWaveSpeed * delta * speed, 1);
    _wobblePhase += bodyWobbleSpeed * delta;
    float amplitude = Lerp(bodyAmplitudeAtRest, bodyAmplitudeAtFull, Clamp01(_smoothed));
    for (size_t i = 0; i < _body.size(); ++i) {
        // From 0 at the first shape to 1 at the last; a single shape gets 0 instead of a division
        // by 0.
        float along = _body.size() > 1 ? float(i) / float(_body.size() - 1) : 0;
        // Each segment lags the one before it. Seven segments at 0.143 span about one whole wave.
        float weight = bodyPulseProfile.Evaluate(Repeat(_bodyPhase - bodySegmentOffset * float(i), 1)) *
                       bodyAmplitudeAlongBody.Evaluate(along);
        // From -1 to 1, and different for each segment. With bodyWobble at 0.25, weights vary by
        // up to a quarter either way.
        float wobble = 2 * GradientNoise(_wobblePhase + _wobbleSeed, float(i) * 7.31f) - 1;
        BlendShapes::Apply(*mesh, _body[i], amplitude * weight * (1 + bodyWobble * wobble));
    }
}
