// Which motion an animator shows: states, and the transitions between them.
//
//     {
//       "parameters": {"Speed": 0, "Grounded": true, "Wave": "trigger"},
//       "states": {                                        // it starts in the first
//         "Ground": {"blend": ["Speed"], "motions": [
//           {"at": 0, "clip": "Animations/Crew/Stand"},
//           {"at": 1, "clip": "Animations/Crew/Run"}]},
//         "Air": {"clip": "Animations/Crew/Fall"}
//       },
//       "transitions": [
//         {"from": "Ground", "to": "Air", "when": {"Grounded": false}, "over": 0.2}
//       ]
//     }
//
// Motions are blended by up to three parameters: "at" says where each plays alone, as a number or a list. A
// blended motion can itself be a blend. Blended cycles stay in step. "speed" makes a state faster, and
// "speedBy" names a parameter that does.
//
// A transition without "from" can start from any other state. Its conditions are true, false, ">0.5" or
// "<0.5"; "after" is the share of the state's clip that must have passed; it takes "over" seconds, and starts
// the next clip "at" a share of its length. The first transition that applies is taken.
//
// Further "layers" have states and transitions of their own and move only their "parts", and only while their
// state has a clip: an arm that waves while the body walks.
#pragma once

#include "engine/animation/AnimationClip.h"
#include "engine/animation/AnimationName.h"

class AnimatorController {
public:
    struct Parameter {
        enum Kind : uint8_t { Number, Bool, Trigger };
        std::string text;
        AnimationName name;
        Kind kind;
        float initial;
    };
    struct Motion {
        std::shared_ptr<AnimationClip> clip; // null: a blend, or nothing
        std::vector<int> clipParts;          // their numbers here
        std::vector<int> blendBy;            // parameters
        std::vector<Motion> motions;
        Vector3 at;
    };
    struct State {
        std::string text;
        AnimationName name;
        Motion motion;
        float speed = 1;
        int speedBy = -1;
    };
    struct Condition {
        enum Test : uint8_t { Is, Above, Below };
        int parameter;
        Test test;
        float value;
    };
    struct Transition {
        int from = -1, to = 0; // -1: any other state
        std::vector<Condition> conditions;
        float after = 0;
        float over = 0.2f, at = 0;
    };
    struct Layer {
        std::vector<State> states;
        std::vector<Transition> transitions;
        std::vector<bool> moves; // by part; empty: all
        int Find(AnimationName state) const;
    };

    std::vector<Parameter> parameters;
    std::vector<Layer> layers;
    std::vector<std::string> parts; // of all clips

    int FindParameter(AnimationName name) const; // -1 if it has none by that name
};

// Throws JsonError. All peers share controllers.
std::shared_ptr<AnimatorController> LoadAsset(const Json& source, const AnimatorController*);
