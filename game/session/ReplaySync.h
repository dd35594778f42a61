// A part of the world that joiners get as one large payload, in pieces, and then apply: their replay. The
// components that send it, such as those of the egg's flesh and shell, are of this kind.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Routine.h"
#include "game/session/JoinSync.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

class ReplaySync : public JoinSync {
public:
    bool IsReplayPendingFor(const Connection& client) const override;
    bool ClientReplayDone() const override { return _clientReplayDone; }
    float ClientReplayProgress() const override { return _clientReplayProgress; }

    // For a host that loads another state of the world and sends it to all clients anew.
    void BeginClientReplayTracking(const std::vector<Connection*>& clients);
    Routine WaitForAllClientsDone(float timeout);

protected:
    // On the server. The answer tells whether this transfer is still wanted: a newer one to the same client, a
    // reset and a disconnect end it.
    std::function<bool()> BeginTransfer(Connection& client);
    void EndTransfers() { _sendTokens.Clear(); }
    void EndReplayOf(const Connection& client);
    void Forget(const Connection& client);

    // What happens while a client still waits for its replay is held back, and then applied. A modified server may
    // send it without end: no more is held, and it takes no longer in one frame.
    static constexpr size_t MostHeld = 10'000;
    static constexpr int HeldBudgetMs = 250;

    // On a client, in this order.
    void ExpectReplay();
    // True with the last one; throws for more than any world has.
    bool AddPiece(int index, int total, std::span<const uint8_t> piece);
    std::vector<uint8_t> TakeReplay() { return std::move(_replayAssembly); }
    // Runs what applies it. Whoever can't is told so, and leaves: nobody shall dig in another egg than the others.
    Routine OrLeave(Routine replay);
    void ShowApplied(float share) { _clientReplayProgress = 0.5f + 0.5f * Clamp01(share); }
    void EndReplay();
    void DropPieces(); // the server begins again

private:
    OrderedMap<int, int> _sendTokens; // the newest transfer to each client
    int _nextSendToken = 0;
    OrderedSet<int> _pendingReplayConnIds; // who has not said yet that it is done

    std::vector<uint8_t> _replayAssembly;
    int _replayChunksReceived = 0;
    bool _clientReplayDone = true;
    float _clientReplayProgress = 1;
};
