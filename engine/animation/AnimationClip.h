// A piece of motion, described as data: key poses, or a gait made from a few measurements.
//
//     {
//       "length": 1.2, "loops": false,
//       "over": "Animations/Crew/Stand",          // parts without keys are posed as they are there
//       "keys": [
//         {"at": 0,   "turn": {"RightUpperArm": [0, 0, 0]}},
//         {"at": 0.4, "turn": {"RightUpperArm": [-150, 0, 0], "*LowerLeg": [10, 0, 0]},
//          "move": {"Hips": [0, -0.02, 0]}}
//       ],
//       "events": [{"at": 0.4, "call": "OnSwung"}]
//     }
//
// Parts are the objects below the animated one, given by name, or by path where a name isn't enough:
// "Frame/Leaf". Turns are in degrees from the part's rest and moves in metres, both along the animated
// object's axes; parts take their children along. "*LowerLeg" is both lower legs, the right one as the mirror
// image of what is written. Motion passes smoothly through its keys.
//
// "like": "Animations/Crew/Walk" provides whatever is not given here; "gait" is described in Gait.h.
//
// An event calls an operation of a component on the animated object.
#pragma once

#include "engine/animation/Pose.h"

#include <memory>
#include <string>
#include <vector>

class Json;

class AnimationClip {
public:
    struct Event {
        float time;
        std::string call;
    };

    std::string name;
    float length = 1; // seconds
    bool loops = false;
    std::vector<Event> events; // sorted by time

    std::vector<std::string> parts;
    size_t movingParts = 0; // these come first; the others only turn

    // Evenly spaced poses from beginning to end.
    static constexpr float PosesPerSecond = 60;
    std::vector<Quaternion> turns; // all parts of the first pose, then of the next
    std::vector<Vector3> moves;    // of the moving parts

    // Adds the pose at `way`, from 0 at the clip's beginning to 1 at its end. Part i is the mix's part `as[i]`.
    void Mix(float way, float weight, const std::vector<int>& as, PoseMix& mix) const;
};

// Throws JsonError. All peers share clips.
std::shared_ptr<AnimationClip> LoadAsset(const Json& source, const AnimationClip*);
