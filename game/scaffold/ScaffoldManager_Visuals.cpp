/*
 * Keeps one visual for each piece whose definition has a prefab, and picks the sounds for bolt
 * changes. SpawnVisual adds to _visuals and DestroyVisual takes out, either deleting the object or
 * releasing it as debris. Other code looks visuals up through GetVisual and has to expect null.
 */
#include "engine/objects/GameObject.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/StabilityCalculator.h"

ScaffoldVisual* ScaffoldManager::GetVisual(int pieceId) const {
    const Ref<ScaffoldVisual>* visual = _visuals.Find(pieceId);
    return visual ? visual->Get() : nullptr;
}

void ScaffoldManager::SpawnVisual(const ScaffoldPieceData& piece) {
    const ScaffoldPieceDefinition& definition = _grid->DefinitionOf(piece);
    // Without a prefab the piece gets no entry, but it still exists in the grid.
    if (!definition.visualPrefab) return;
    GameObject& object =
        Instantiate(*definition.visualPrefab, _grid->AnchorOf(piece), piece.RotationQuaternion(), &transform);
    auto* visual = object.Get<ScaffoldVisual>();
    if (!visual) visual = &object.Add<ScaffoldVisual>();
    visual->Initialize(piece, definition,
                       {boltPrefab, pendingBoltMaterial, pendingPieceMaterial, blockedPieceMaterial});
    _visuals[piece.pieceId] = visual;
}

void ScaffoldManager::DestroyVisual(int pieceId) {
    if (ScaffoldVisual* visual = GetVisual(pieceId)) {
        // A pending piece vanishes; a finished one drops as debris. The entry is erased either
        // way, so a later load doesn't destroy debris through this map.
        if (visual->IsPending()) {
            Destroy(visual->gameObject);
        } else {
            PhysicsifyAndRelease(*visual);
            UnsupportPickups(*visual);
        }
    }
    _visuals.Erase(pieceId);
}

void ScaffoldManager::RefreshConnections(int pieceId) {
    OrderedSet<int> pieceIds = CollectNeighborPieceIds(pieceId);
    // The piece itself needs refreshing as well as those it touches.
    pieceIds.Add(pieceId);
    RefreshConnections(pieceIds);
}

void ScaffoldManager::RefreshConnections(const OrderedSet<int>& pieceIds) {
    for (int id : pieceIds)
        if (ScaffoldVisual* visual = GetVisual(id)) visual->UpdateConnectionVisuals(*_grid);
}

void ScaffoldManager::PlayBoltTransitionSound(int pieceId, int boltIndex, float before, float now) {
    const ScaffoldVisual* visual = GetVisual(pieceId);
    const ScaffoldBoltVisual* bolt = visual ? visual->Bolt(boltIndex) : nullptr;
    if (!bolt || before == now) return;
    Vector3 place = bolt->transform.Position();
    // Reaching 1 plays the full sound and reaching 0 the release sound. Anything between plays the
    // tighten sound, even when loosening, with a pitch that follows the new value: 0.5 gives 1.05
    // with the default range.
    if (before < 1 && now >= 1)
        SoundFX::PlayAt(boltFullTightenSound, place);
    else if (before > 0 && now <= 0)
        SoundFX::PlayAt(boltReleaseSound, place);
    else
        SoundFX::PlayAt(boltTightenSound, place, Lerp(boltTightenPitchRange.x, boltTightenPitchRange.y, now));
}

void ScaffoldManager::UpdateDebugColors() {
    // After debugStability is switched off, one more pass runs to clear the colours.
    if (!debugStability && !_showsDebugColors) return;
    _showsDebugColors = debugStability;
    for (auto& [pieceId, visual] : _visuals) {
        // With a cap of 10, a stability of 2.5 gives a share of 0.25, so 0.75 red and 0.25 green.
        // A cap of 0 avoids the division and shows red.
        float share = maxStabilityCap > 0
                          ? StabilityCalculator::GetPieceStability(*_grid, pieceId) / maxStabilityCap
                          : 0;
        if (debugStability)
            visual->SetDebugColor({1 - Clamp01(share), Clamp01(share), 0});
        else
            visual->ClearDebugColor();
    }
}
