// Everything that happens in a frame, in this order. A module takes its place with a static FrameHook:
//
//     static FrameHook s_receive(FrameStep::Receive, "Network", &ReceiveAll);
#pragma once

enum class FrameStep {
    Clocks,  // clocks advance
    Input,   // input is read, its events are raised
    Answers, // finished background work answers, in the order it was requested
    Receive, // whole blocks from the network, in order

    // Physics steps, none or several. Each one:
    InstallColliders, // mesh colliders that have been waiting
    Movers,           // movers, then characters
    FixedUpdate,
    Simulate, // ragdolls set their drives, then bodies are simulated
    Contacts, // trigger and contact notices
    FixedRoutines,

    DrawnPoses, // interpolated and followed bodies take the pose in which they are drawn
    Update,
    Routines,
    Tweens,    // tweens and delayed calls
    Animation, // animation, its IK pass, OnAnimated, then ragdolls write the visible bones
    LateUpdate,
    LateColliders, // mesh colliders requested since the physics steps
    Removal,       // destroyed objects are removed
    Send,          // before drawing, which can wait for the display
    Present,       // layout, audio positions, drawing
    Count
};

class FrameHook {
public:
    // A step's hooks run by order number, then by name.
    FrameHook(FrameStep step, const char* name, void (*function)(), int order = 0);
};
