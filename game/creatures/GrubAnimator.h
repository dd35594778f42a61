// How a grub writhes: a wave along its body, a mouth, a bend and a tail. The more agitated it is, the wilder it moves,
// and in the end it swells.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/creatures/shapes/NoiseChannel.h"
#include "game/creatures/shapes/PulseChannel.h"

class SkinnedMeshRenderer;

class GrubAnimator : public Component {
    COMPONENT(GrubAnimator, Component);

public:
    float agitation = 0; // 0 to 1; the body follows smoothly
    float Explode = 0;   // 0 to 1

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    void DriveBody(float delta, float speed);

    // Set by the template
    Ref<SkinnedMeshRenderer> mesh;
    float agitationSmoothTime = 0.5f, speedAtRest = 1, speedAtFull = 10, speedBias = 1;
    std::vector<std::string> bodyShapeNames{"Body1", "Body2", "Body3", "Body4", "Body5", "Body6", "Body7"};
    float bodyWaveSpeed = 0.55f, bodyAmplitudeAtRest = 30, bodyAmplitudeAtFull = 100,
          bodySegmentOffset = 0.143f;
    bool reverseWave = false;
    Curve bodyPulseProfile = BlendShapes::Smooth({{0, 0}, {0.3f, 1}, {0.65f, 0}, {1, 0}});
    Curve bodyAmplitudeAlongBody = Curve::Linear({0, 1}, {1, 1});
    float bodyWobble = 0.25f, bodyWobbleSpeed = 0.35f;
    PulseChannel mouth = PulseChannel::DefaultMouth();
    NoiseChannel bend = NoiseChannel::DefaultBend(), tail = NoiseChannel::DefaultTail();
    std::string explodeShapeName = "Explode";

    std::vector<int> _body;
    int _explode = -1;
    float _smoothed = 0, _velocity = 0;
    float _bodyPhase = 0, _wobblePhase = 0, _wobbleSeed = 0;
};
