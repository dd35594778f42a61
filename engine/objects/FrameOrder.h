// What happens in one frame, in this order. A module takes its place with a static FrameHook:
//
//     static FrameHook s_receive(FrameStep::Receive, "Network", &ReceiveAll);
#pragma once

enum class FrameStep {
    Clocks,  // clocks advance
    Input,   // input is read, its notices run
    Answers, // finished background work answers, in the order it was asked for
    Receive, // whole blocks from the network, in order

    // Physics steps, none or several. Each one:
    InstallColliders, // mesh colliders that waited
    Movers,           // movers, then characters
    FixedUpdate,
    Simulate, // ragdolls set their drives, then bodies are simulated
    Contacts, // trigger and contact notices
    FixedRoutines,

    DrawnPoses, // interpolated and followed bodies take their drawn pose
    Update,
    Routines,
    Tweens,    // tweens and delayed calls
    Animation, // animation, its IK pass, OnAnimated, then ragdolls write the visible bones
    LateUpdate,
    LateColliders, // mesh colliders asked for since the physics steps
    Removal,       // destroyed objects are removed
    Send,          // before drawing, which may wait for the display
    Present,       // layout, audio positions, drawing
    Count
};

class FrameHook {
public:
    // Hooks of one step run by order number, then by name.
    FrameHook(FrameStep step, const char* name, void (*function)(), int order = 0);
};
