// What happens in a night, in this order, on the server, from the gas to the next day. A subsystem takes its place with
// a static NightHook, just as it takes its place in the frame with a FrameHook. Anything that takes time is a routine,
// and the night waits for it:
//
//     static NightHook s_restock(NightStep::CloseDay, "PillVendingMachine", &PillVendingMachine::ServerRestockAll);
//     static NightHook s_heal(NightStep::HealFlesh, "EggTerrainSync", &HealTonight); // Routine HealTonight()
//
// A hook that fails is logged and stops no other.
#pragma once

#include "engine/objects/Routine.h"

enum class NightStep {
    NoteBeds, // who is in bed, while the others are still awake
    FallAsleep,
    HealFlesh,
    HealShell,
    CloseDay,  // doors, shops and machines are made ready for the next day
    EndEvents, // creatures and events leave, a frame later
    Pay,       // sleep fees and dream bonuses
    Save,
    Results, // everybody has read them
    WakeUp,
    Count
};

class NightHook {
public:
    // Hooks of one step run by order number, then by name.
    NightHook(NightStep step, const char* name, void (*function)(), int order = 0);
    NightHook(NightStep step, const char* name, Routine (*routine)(), int order = 0);

    static Routine RunAll(); // for the day's phases
};
