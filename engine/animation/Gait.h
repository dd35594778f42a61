// Walking, running and sneaking, made from measurements. While a foot is on the ground, it moves exactly as
// fast as the ground, so it never slides.
//
//     "gait": {"speed": 1.6, "period": 1.05}
#pragma once

#include "engine/data/Type.h"

class AnimationClip;

struct Gait {
    std::string skeleton = "Skeletons/Crew"; // whose legs are measured

    float speed = 1.5;     // metres a second
    float direction = 0;   // degrees to the right of straight ahead
    float period = 1;      // seconds for two steps
    float contact = 0.6f;  // share of that time each foot is on the ground; below half it is a run
    float width = 0.08f;   // from the middle to each foot
    float lift = 0.07f;    // how high a foot swings
    float heelStrike = 18; // degrees
    float pushOff = 45;    // degrees that the heel is up when the foot leaves the ground

    float crouch = 0;      // how far the hips are lowered
    float bounce = 0.025f; // of the hips; in a run they are highest in the air
    float sway = 0.025f;   // toward the standing foot
    float hipTurn = 8;     // degrees either way, and the shoulders the other way
    float lean = 3;        // degrees forward
    float armSwing = 25;   // degrees either way
    float elbows = 20;     // degrees
    float armsOut = 8;     // degrees away from the body

    std::string leftStep, rightStep; // operations to call whenever that foot meets the ground
    RECORD(Gait);
};

// Fills a clip with one cycle, which begins when the left foot touches down.
void MakeGait(const Gait& gait, AnimationClip& clip);
