/*
 * Runs collapses on the server as repeated waves, spread over frames. Pieces queued in
 * _cascadePending are tested together after a short delay, and those that fail move to _falling,
 * which is emptied a few at a time. EnqueueCascadeNeighbors fills the queue for the following
 * wave. Pending pieces are checked only when both queues are empty.
 */
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/player/Player.h"
#include "game/scaffold/PlacementValidator.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/services/Achievements.h"

static constexpr float CascadeWaveInterval = 0.25f; // seconds
// A wave of 12 pieces takes three frames: 5, 5 and 2.
static constexpr int FallsInAFrame = 5;             // more would cause a stutter

// Pieces that are waiting for bolts are checked once everything that is falling has fallen.
void ScaffoldManager::Update() {
    // Comes before the server check, so that clients can show the colours too.
    UpdateDebugColors();
    if (!NetworkServer::IsActive()) return;
    if (!_falling.empty()) {
        for (int i = 0; i < FallsInAFrame && !_falling.empty(); ++i) {
            _sync->ServerCollapse(_falling.front());
            _falling.pop_front();
        }
    } else if (!_cascadePending.Empty()) {
        // Time counts only while nothing is left in _falling, which leaves a visible gap between
        // waves.
        _cascadeTimer += Time::Delta();
        if (_cascadeTimer < CascadeWaveInterval) return;
        _cascadeTimer = 0;
        TickCascadeWave();
    } else if (_validatePending) {
        // Cleared first, because ApplyRemove sets it again. Checks therefore repeat on later
        // frames until one removes nothing.
        _validatePending = false;
        RemoveInvalidPendingPieces();
    }
}

// Pieces that fall draw their neighbours into the next wave.
void ScaffoldManager::TickCascadeWave() {
    std::vector<int> failing = RecalculateStability();
    // Only queued pieces may fall. If 3, 7 and 9 fail while 7, 9 and 12 are queued, 7 and 9 fall.
    std::erase_if(failing, [&](int id) { return !_cascadePending.Contains(id); });
    _cascadePending.Clear();
    _falling.assign(failing.begin(), failing.end());
}

void ScaffoldManager::RemoveInvalidPendingPieces() {
    // Collected first, since ApplyRemove changes the map that is being walked.
    std::vector<int> invalid;
    for (const auto& [id, piece] : _grid->pieces)
        if (!piece.AllBoltsPlaced() && !PlacementValidator::RevalidateExisting(*_grid, piece))
            invalid.push_back(id);
    for (int id : invalid) {
        ApplyRemove(id);
        _sync->BroadcastRemove(id);
    }
}

void ScaffoldManager::EnqueueCascadeNeighbors(int pieceId) {
    for (int id : CollectNeighborPieceIds(pieceId)) _cascadePending.Add(id);
}

std::vector<std::pair<int, int>> ScaffoldManager::FindBoltsConnectedTo(int pieceId) const {
    std::vector<std::pair<int, int>> found;
    const ScaffoldPieceData* piece = _grid->GetPiece(pieceId);
    if (!piece) return found;
    for (ConnectionPointId point : piece->GetStructuralPoints(_grid->DefinitionOf(*piece)))
        for (int id : _grid->GetPiecesAtConnection(point)) {
            const ScaffoldPieceData& other = *_grid->GetPiece(id);
            std::vector<ConnectionPointId> bolts = other.GetBoltedPoints(_grid->DefinitionOf(other));
            // Bolted points are in bolt order, so the index of a matching point is also the bolt's
            // number for Tightness.
            for (int i = 0; i < int(bolts.size()); ++i)
                if (id != pieceId && bolts[size_t(i)] == point && other.Tightness(i) > 0)
                    found.emplace_back(id, i);
        }
    return found;
}

void ScaffoldManager::ServerSetPlayerStandingOn(uint32_t playerNetId, int pieceId) {
    if (pieceId < 0)
        _playersStanding.Erase(playerNetId);
    else
        _playersStanding[playerNetId] = pieceId;
}

void ScaffoldManager::ServerGrantCollapse(int pieceId) const {
    // Uses the last piece recorded for each player; players without an entry are skipped.
    for (Player* player : Player::All()) {
        const int* standsOn = _playersStanding.Find(player->NetId());
        if (standsOn && *standsOn == pieceId) Achievements::ServerGrant(player->Owner(), "SCAFFOLD_COLLAPSE");
    }
}
