// A part of the world that joiners get as one large payload, in pieces, and then apply: their replay. The egg's flesh
// and shell are sent this way.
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

    // For a host that loads another state of the world and sends it to all clients again.
    void BeginClientReplayTracking(const std::vector<Connection*>& clients);
    Routine WaitForAllClientsDone(float timeout);

protected:
    // On the server. The result says whether this transfer is still wanted: a newer one to the same client, a reset or
    // a disconnect ends it.
    std::function<bool()> BeginTransfer(Connection& client);
    void EndTransfers() { _sendTokens.Clear(); }
    void EndReplayOf(const Connection& client);
    void Forget(const Connection& client);

    // Whatever happens while a client waits for its replay is held back, and applied afterwards. A modified server
    // could send things without end, so these limit how many are held, and how long they take in one frame.
    static constexpr size_t MostHeld = 10'000;
    static constexpr int HeldBudgetMs = 250;

    // On a client, in this order.
    void ExpectReplay();
    // True with the last piece; throws if there are more than any world has.
    bool AddPiece(int index, int total, std::span<const uint8_t> piece);
    std::vector<uint8_t> TakeReplay() { return std::move(_replayAssembly); }
    // Runs the routine that applies the replay. If that fails, the player is told so and leaves, because nobody should
    // dig in a different egg.
    Routine OrLeave(Routine replay);
    void ShowApplied(float share) { _clientReplayProgress = 0.5f + 0.5f * Clamp01(share); }
    void EndReplay();
    void DropPieces(); // the server starts over

private:
    OrderedMap<int, int> _sendTokens; // the newest transfer to each client
    int _nextSendToken = 0;
    OrderedSet<int> _pendingReplayConnIds; // clients that haven't reported yet that they are done

    std::vector<uint8_t> _replayAssembly;
    int _replayChunksReceived = 0;
    bool _clientReplayDone = true;
    float _clientReplayProgress = 1;
};
