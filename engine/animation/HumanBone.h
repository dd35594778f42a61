// The bones of people, by numbers that never change: they travel between peers and stand in saves. On a body,
// the object with a bone's name is that bone. A skeleton may lack some.
//
// At rest, as its template has it, a body looks ahead and lets its arms hang; knees and elbows then bend
// around its x axis. Seen along its own axes, a foot points forward with the sole down, and so does a hand:
// fingers forward, palm down.
#pragma once

#include <cstdint>

enum class HumanBone : int32_t {
    Hips,
    LeftUpperLeg,
    RightUpperLeg,
    LeftLowerLeg,
    RightLowerLeg,
    LeftFoot,
    RightFoot,
    Spine,
    Chest,
    Neck,
    Head,
    LeftShoulder,
    RightShoulder,
    LeftUpperArm,
    RightUpperArm,
    LeftLowerArm,
    RightLowerArm,
    LeftHand,
    RightHand,
    LeftToes,
    RightToes,
    LeftEye,
    RightEye,
    // The jaw and the fingers have the numbers between.
    UpperChest = 54,
    Count
};

const char* NameOf(HumanBone bone); // "" for numbers that no bone has
