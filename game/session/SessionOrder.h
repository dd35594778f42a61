// What happens when a session begins and ends, in this order. A subsystem takes its place with a static
// SessionHook, as it does in the frame with a FrameHook:
//
//     static SessionHook s_reset(SessionStep::ServerReset, "PuzzleHistory", &PuzzleHistory::Reset);
//
// A hook that fails is logged and costs only itself.
#pragma once

enum class SessionStep {
    // On the server, once the world's scene has loaded
    ServerReset,    // what belongs to a single session takes its first value
    ServerBegin,    // slot, season and seed are known; SaveSlots tells whether the world is new
    ServerNewWorld, // only for new worlds, before anybody is in them

    ServerReload,   // a saved state takes the place of the running world; then all components hear OnServerReload
    ServerReloaded, // it is there, on the crew's peers too, and its day can begin

    ServerStop,

    ClientStart, // a client, the host's own too, begins to connect
    ClientStop,
    Count
};

class SessionHook {
public:
    // Hooks of one step run by order number, then by name.
    SessionHook(SessionStep step, const char* name, void (*function)(), int order = 0);

    static void Run(SessionStep step); // for the network manager
};
