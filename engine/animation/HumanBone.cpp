/*
 * Turns a bone's number into its name, with a table for the 23 numbers from zero and a separate
 * case for the one far beyond them.
 */
#include "engine/animation/HumanBone.h"

const char* NameOf(HumanBone bone) {
    static constexpr const char* names[] = {
        "Hips",          "LeftUpperLeg", "RightUpperLeg", "LeftLowerLeg", "RightLowerLeg", "LeftFoot",
        "RightFoot",     "Spine",        "Chest",         "Neck",         "Head",          "LeftShoulder",
        "RightShoulder", "LeftUpperArm", "RightUpperArm", "LeftLowerArm", "RightLowerArm", "LeftHand",
        "RightHand",     "LeftToes",     "RightToes",     "LeftEye",      "RightEye"};
    if (bone == HumanBone::UpperChest) return "UpperChest";
    // A negative number becomes a huge size_t, so it falls outside the table too.
    return size_t(bone) < std::size(names) ? names[size_t(bone)] : "";
}
