// The shell as pickups see it.
#include "engine/objects/GameObject.h"
#include "game/pickups/ResourcePickupSaveData.h"
#include "game/save/SaveManager.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/shell/PeeledChunk.h"

bool EggShellManager::PiecesReady() const {
    auto* sync = GameObject::Find<EggShellSync>();
    return IsReplayComplete && (!sync || sync->ClientReplayDone());
}

float EggShellManager::ServerFractionOnEgg() const {
    bool known = _initialized && !_isReplaying && !SaveManager::LoadInProgress();
    return known ? RemainingShellFraction() : -1;
}

static GameObject* OnItsLayer(GameObject* piece) {
    auto* sync = piece ? GameObject::Find<EggShellSync>() : nullptr;
    if (sync) piece->SetLayer(sync->PeeledChunkLayer());
    return piece;
}

GameObject* EggShellManager::TakePiece(int chunkId) {
    GameObject* piece = TakeReplayedPeel(chunkId);
    return OnItsLayer(piece ? piece : TakePeelableChunk(chunkId));
}

GameObject* EggShellManager::BuildPiece(int chunkId, const PickupGeometry& geometry) {
    return OnItsLayer(BuildDetachedChunk(chunkId, geometry.cellKeys, geometry.cellPaths, geometry.splitDepth,
                                         geometry.scar));
}

PickupGeometry EggShellManager::GeometryOf(const GameObject& piece) const {
    auto* chunk = piece.Get<EggShellChunk>();
    if (!chunk || !chunk->HasDetachedGeometry()) return {};
    return {chunk->SplitDepth(), chunk->DetachedCellKeys(), chunk->DetachedCellPaths(),
            chunk->DetachedScar()};
}

float EggShellManager::AreaOf(const GameObject& piece) const {
    auto* chunk = piece.Get<EggShellChunk>();
    return chunk ? chunk->ApproximateArea() : 0;
}

// Flying pieces have claimed theirs.
void EggShellManager::DestroyUnclaimedPieces() {
    OrderedSet<int> keep;
    for (PeeledChunk* piece : GameObject::FindAll<PeeledChunk>()) keep.Add(piece->ChunkId());
    DestroyUnclaimedPeels(keep);
}
