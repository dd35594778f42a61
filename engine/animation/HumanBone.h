// People's bones. Their numbers never change, since they are sent between peers and kept in saves. On a body,
// the object with a bone's name is that bone. Skeletons can lack some.
//
// At rest, as in its template, a body looks ahead with its arms hanging; knees and elbows then bend around
// its x axis. In its own axes, a foot points forward with the sole down, and so does a hand: fingers forward,
// palm down.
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
    // The numbers in between belong to the jaw and the fingers.
    UpperChest = 54,
    Count
};

const char* NameOf(HumanBone bone); // "" for numbers that no bone has
