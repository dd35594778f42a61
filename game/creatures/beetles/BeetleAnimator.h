// How a beetle's body moves: five pairs of legs in a wave, breath, a bend into each turn, antennae and mandibles. The
// more agitated it is, the wilder it moves.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/creatures/shapes/NoiseChannel.h"
#include "game/creatures/shapes/PulseChannel.h"

class SkinnedMeshRenderer;

class BeetleAnimator : public Component {
    COMPONENT(BeetleAnimator, Component);

public:
    // The body follows these smoothly.
    void SetWalkSpeed(float share) { _walk.target = Max(share, 0); }      // of its usual speed
    void SetTurn(float turn) { _turn.target = Clamp(turn, -1.0f, 1.0f); } // 1: sharply to the right
    void SetAgitation(float agitation) { _agitation.target = Clamp01(agitation); }

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    struct Input {
        float target = 0, now = 0, velocity = 0;
        void Follow(float smoothTime, float delta) {
            now = SmoothDamp(now, target, velocity, smoothTime, delta);
        }
    };
    void DriveLegs(float delta);
    void DriveBody(float delta, float speed);
    void DriveTurn(float delta, float speed);

    // Set by the template. Amplitudes are percentages of the shapes, rates are cycles per second.
    Ref<SkinnedMeshRenderer> mesh;
    float walkSmoothTime = 0.18f, turnSmoothTime = 0.3f, agitationSmoothTime = 0.5f;
    float speedAtRest = 1, speedAtFull = 8, speedBias = 1;

    std::vector<std::string> legShapeNames{"Legs1", "Legs2", "Legs3", "Legs4", "Legs5"};
    float strideRate = 3.2f, strideAtCreep = 45, strideAtFullWalk = 100, legPhaseOffset = 0.2f;
    bool reverseGait = false;
    Curve stepProfile{{{0, 0, 0, 0}, {0.28f, 1, 0, -1.3888888f}, {1, 0, -1.3888888f, 0}}};
    float stopFadeSpeed = 0.12f, strideWobble = 0.15f, strideWobbleSpeed = 0.4f;

    std::string bodyShapeName = "Body";
    float breathAmplitudeAtRest = 14, breathAmplitudeAtFull = 38;
    float breathRate = 0.28f, breathSpeedResponse = 0.5f, breathVariation = 0.18f;
    Curve breathProfile = BlendShapes::Smooth({{0, 0}, {0.4f, 1}, {0.55f, 0.92f}, {1, 0}});
    float bounceAmplitude = 45, bounceCyclesPerStride = 5;
    Curve bounceProfile = BlendShapes::Smooth({{0, 0}, {0.32f, 1}, {0.62f, 0.2f}, {1, 0}});

    std::string leftShapeName = "Left", rightShapeName = "Right";
    float turnBendAmount = 85;
    Curve turnResponse = Curve::Linear({0, 0}, {1, 1});
    bool invertTurn = false;

    NoiseChannel sway = NoiseChannel::DefaultSway();
    NoiseChannel antenna1 = NoiseChannel::DefaultAntenna("Antenna1"),
                 antenna2 = NoiseChannel::DefaultAntenna("Antenna2");
    PulseChannel mouth = PulseChannel::DefaultMandibles();

    std::vector<int> _legs;
    int _left = -1, _right = -1, _body = -1;
    Input _walk, _turn, _agitation;
    float _gaitPhase = 0, _gaitEngagement = 0, _breathPhase = 0, _breathSeed = 0;
    float _wobblePhase = 0, _wobbleSeed = 0;
};
