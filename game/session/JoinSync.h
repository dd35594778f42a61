// A part of the world that the server sends to each joiner before they play. Components of the scene implement it; the
// network manager calls them in the order of their steps, and the joiner's loading screen waits for them.
#pragma once

#include <vector>

class Connection;

class JoinSync {
public:
    enum Step { Scaffolding, Whiteboards, Events, Shell, Terrain, Pickups };

    virtual ~JoinSync() = default;
    virtual Step JoinStep() const = 0;

    // On the server. A replay is a large payload; its client is told to expect it first.
    virtual void ServerExpectReplay(Connection&) {}
    virtual void SyncToClient(Connection& client) = 0;
    virtual bool IsReplayPendingFor(const Connection&) const { return false; }
    // Resets the part on all peers, before another world is loaded.
    virtual void BroadcastReset() {}

    static std::vector<JoinSync*> All(); // in the order of their steps
    static void SendWorldTo(Connection& client);

    // On the client: true if no replay is expected, or the last one has been applied. The progress runs from 0 to 0.5
    // while pieces arrive, then to 1 while they are applied.
    virtual bool ClientReplayDone() const { return true; }
    virtual float ClientReplayProgress() const { return 1; }
};

// A part of the world that is built after the scene has loaded, such as the egg's flesh.
class GeneratedPart {
public:
    virtual ~GeneratedPart() = default;
    virtual bool IsInitialized() const = 0;
    virtual float GenerationProgress() const = 0;
};
