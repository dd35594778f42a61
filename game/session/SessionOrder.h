// What happens when a session begins and ends, in this order. A subsystem takes its place with a static SessionHook,
// just as it takes its place in the frame with a FrameHook:
//
//     static SessionHook s_reset(SessionStep::ServerReset, "PuzzleHistory", &PuzzleHistory::Reset);
//
// A hook that fails is logged and stops no other.
#pragma once

enum class SessionStep {
    // On the server, once the world's scene has loaded
    ServerReset,    // everything that belongs to a single session is reset
    ServerBegin,    // slot, season and seed are known; SaveSlots says whether the world is new
    ServerNewWorld, // only for new worlds, before anybody is in them

    ServerReload,   // a saved state replaces the running world; then all components get OnServerReload
    ServerReloaded, // it is loaded, on the crew's peers too, and its day can begin

    ServerStop,

    ClientStart, // a client, even the host's own, begins to connect
    ClientStop,
    Count
};

class SessionHook {
public:
    // Hooks of one step run by order number, then by name.
    SessionHook(SessionStep step, const char* name, void (*function)(), int order = 0);

    static void Run(SessionStep step); // for the network manager
};
