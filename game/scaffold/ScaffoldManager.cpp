/*
 * Applies scaffold changes on a peer by updating two parallel stores: the grid, which holds the
 * pieces and their bolts, and the visuals, kept by piece id. A new piece goes through Place, which
 * gives it loose bolts, registers it in both stores, and then refreshes stability and connections.
 * Loading skips Place and registers the saved pieces directly, so that their bolts keep their
 * state. Removal has to read the grid before the piece leaves it, and leaves a flag for Update to
 * check pending pieces later.
 */
#include "game/scaffold/ScaffoldManager.h"

#include "engine/base/Log.h"
#include "engine/math/Shapes.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/render/Material.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/WorkOrderSupply.h"
#include "game/save/SaveManager.h"
#include "game/scaffold/PlacementValidator.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/scaffold/StabilityCalculator.h"

COMPONENT_CLASS(ScaffoldManager) {
    FIELDS(gridSize, maxStabilityCap, boltPrefab, pendingBoltMaterial, pendingPieceMaterial,
           blockedPieceMaterial, boltTightenSound, boltFullTightenSound, boltReleaseSound, piecePlacedSound,
           pieceBreakSound, boltTightenPitchRange, placementInnerRadius, groundInnerRadius,
           placementOuterRadius, debrisLayerName, pieceDebrisImpactMaterial, boltDebrisImpactMaterial,
           debugStability);
}

static int HeightOwned(const WorkOrderStep&) {
    const ScaffoldManager* scaffolds = ScaffoldManager::Instance();
    return scaffolds ? scaffolds->ServerTallestBuiltMetres() : -1;
}
static WorkOrderSupply s_height(WorkOrderVerb::ScaffoldHeight, {.owned = &HeightOwned});

// The grid exists only after Awake, so IsInitialized has to come before Grid(), which dereferences
// it. -1 stays distinct from 0, a scaffold without firm pieces.
static int PiecesOwned(const WorkOrderStep&) {
    const ScaffoldManager* scaffolds = ScaffoldManager::Instance();
    return scaffolds && scaffolds->IsInitialized() ? scaffolds->Grid().CountFirm() : -1;
}
static WorkOrderSupply s_pieces(WorkOrderVerb::PlaceScaffold, {.owned = &PiecesOwned});

void ScaffoldManager::Awake() {
    *s_instance = this;
    _sync = gameObject.Get<ScaffoldSync>();
    auto definitions = std::make_shared<ScaffoldGrid::Definitions>();
    for (auto& definition : Assets::LoadAll<ScaffoldPieceDefinition>("Scaffolding"))
        (*definitions)[definition->type] = definition;
    _grid = std::make_unique<ScaffoldGrid>(gridSize, definitions);
    // Only the height comes from this object. The placement radii are measured from the world's
    // vertical axis, whatever this object's x and z are.
    _grid->worldOrigin.y = transform.Position().y;
    // A negative layer number becomes layer 0.
    _debrisLayer = std::max(0, Layers::Number(debrisLayerName));
    if (!blockedPieceMaterial)
        LogError("ScaffoldManager '{}': blockedPieceMaterial is not assigned", gameObject.name);
}

void ScaffoldManager::OnDestroy() {
    // If another manager has registered itself since, its entry must stay.
    if (Instance() == this) *s_instance = nullptr;
}

// Doesn't ask MayStand, so the caller must already have settled that the piece fits.
int ScaffoldManager::ApplyPlace(PieceType type, Vector3Int cell, uint8_t rotation) {
    int pieceId = _grid->nextPieceId;
    Place({.pieceId = pieceId, .type = type, .gridCell = cell, .rotation = rotation});
    return pieceId;
}

// A piece that may not stand is dropped silently, including one whose id is already taken.
void ScaffoldManager::ApplyPlaceWithId(int pieceId, PieceType type, Vector3Int cell, uint8_t rotation) {
    ScaffoldPieceData piece{.pieceId = pieceId, .type = type, .gridCell = cell, .rotation = rotation};
    if (MayStand(piece)) Place(std::move(piece));
}

// A modified server could send any piece, and any number of them for one place.
bool ScaffoldManager::MayStand(const ScaffoldPieceData& piece) const {
    constexpr size_t MostPieces = 8000; // more than any crew builds
    // The limit on the number of pieces is skipped on the server, so a large save still loads
    // there. Ids run from 0 to MostIds - 1.
    return piece.pieceId >= 0 && piece.pieceId < MostIds && !_grid->GetPiece(piece.pieceId) &&
           (NetworkServer::IsActive() || _grid->pieces.Size() < MostPieces) &&
           _grid->IsInside(piece.type, piece.gridCell) &&
           !PlacementValidator::HasOverlappingPiece(*_grid, piece);
}

void ScaffoldManager::Place(ScaffoldPieceData piece) {
    int pieceId = piece.pieceId;
    // Sizes both bolt lists before the visual is made from the piece. A type without bolted slots
    // gets empty lists and so counts as finished at once.
    piece.InitBolts(_grid->DefinitionOf(piece).BoltedSlotCount());
    Register(std::move(piece));
    RecalculateStability();
    RefreshConnections(pieceId);
}

void ScaffoldManager::Register(ScaffoldPieceData piece) {
    // The visual comes first, because the next line moves the piece away.
    SpawnVisual(piece);
    _grid->PlacePieceWithId(std::move(piece));
}

void ScaffoldManager::ApplyRemove(int pieceId) {
    // Neighbours are found through the piece's own connection points, so they must be collected
    // while it is still in the grid.
    OrderedSet<int> neighbors = CollectNeighborPieceIds(pieceId);
    const ScaffoldVisual* visual = GetVisual(pieceId);
    // Only finished pieces make a sound or count as a collapse; a pending one just disappears. The
    // sound's position also needs the piece to be in the grid still.
    if (visual && !visual->IsPending()) {
        SoundFX::PlayAt(pieceBreakSound, GetPieceConnectionCenter(pieceId));
        if (NetworkServer::IsActive()) ServerGrantCollapse(pieceId);
    }
    _grid->RemovePiece(pieceId);
    DestroyVisual(pieceId);
    RefreshConnections(neighbors);
    // Pending neighbours may have lost what held them. Update checks that on the server once no
    // collapse is in progress.
    _validatePending = true;
}

void ScaffoldManager::ApplySetBolt(int pieceId, int boltIndex, float tightness, bool playSound) {
    const ScaffoldPieceData* piece = _grid->GetPiece(pieceId);
    if (!piece) return;
    // Read before the grid changes, since the sound depends on the direction of the change.
    float before = piece->Tightness(boltIndex);
    _grid->SetBoltTightness(pieceId, boltIndex, tightness);
    if (ScaffoldVisual* visual = GetVisual(pieceId)) visual->UpdateBolt(boltIndex, tightness);
    if (playSound) PlayBoltTransitionSound(pieceId, boltIndex, before, tightness);
}

void ScaffoldManager::ApplyPlaceBolt(int pieceId, int boltIndex, float initialTightness, bool playSound) {
    bool isComplete = _grid->PlaceBolt(pieceId, boltIndex);
    _grid->SetBoltTightness(pieceId, boltIndex, initialTightness);
    if (ScaffoldVisual* visual = GetVisual(pieceId)) visual->PlaceBolt(boltIndex, initialTightness);
    // The last bolt turns a pending piece into a finished one, so stability and connections are
    // refreshed only now, after the bolt's tightness has been stored.
    if (isComplete) {
        RecalculateStability();
        RefreshConnections(pieceId);
        if (playSound) SoundFX::PlayAt(piecePlacedSound, GetPieceConnectionCenter(pieceId));
        // Pieces restored by a load are not reported to the work orders as new height.
        if (NetworkServer::IsActive() && !SaveManager::LoadInProgress()) ServerReportHeight();
    }
    if (playSound) PlayBoltTransitionSound(pieceId, boltIndex, 0, initialTightness);
}

void ScaffoldManager::ApplyUnplaceBolt(int pieceId, int boltIndex, bool playSound) {
    _grid->UnplaceBolt(pieceId, boltIndex);
    ScaffoldVisual* visual = GetVisual(pieceId);
    if (ScaffoldBoltVisual* bolt = visual ? visual->Bolt(boltIndex) : nullptr) bolt->SetPending(true);
    // Passing 1 to 0 selects the release sound however tight the bolt was.
    if (playSound) PlayBoltTransitionSound(pieceId, boltIndex, 1, 0);
}

// Recalculates the whole grid and copies the results to the visuals. Nothing falls here:
// TickCascadeWave uses the returned ids, while other callers ignore them.
std::vector<int> ScaffoldManager::RecalculateStability() {
    std::vector<int> failing = StabilityCalculator::RecalculateAll(*_grid, maxStabilityCap);
    for (auto& [pieceId, visual] : _visuals)
        if (visual) visual->SetStability(StabilityCalculator::GetPieceStability(*_grid, pieceId));
    return failing;
}

OrderedSet<int> ScaffoldManager::CollectNeighborPieceIds(int pieceId) const {
    // A set, because two pieces can meet at several points. It stays empty for an unknown id.
    OrderedSet<int> neighbors;
    if (const ScaffoldPieceData* piece = _grid->GetPiece(pieceId))
        for (ConnectionPointId point : piece->GetConnectionPoints(_grid->DefinitionOf(*piece)))
            for (int id : _grid->GetPiecesAtConnection(point))
                if (id != pieceId) neighbors.Add(id);
    return neighbors;
}

Vector3 ScaffoldManager::GetPieceConnectionCenter(int pieceId) const {
    const ScaffoldPieceData* piece = _grid->GetPiece(pieceId);
    if (!piece) return {};
    std::vector<ConnectionPointId> points = piece->GetConnectionPoints(_grid->DefinitionOf(*piece));
    // Avoids dividing by zero for a piece without connection points.
    if (points.empty()) return _grid->AnchorOf(*piece);
    Vector3 sum;
    for (ConnectionPointId point : points) sum += _grid->ConnectionToWorld(point);
    return sum / float(points.size());
}

void ScaffoldManager::ServerReportHeight() const {
    DailyTaskManager::ServerReport(WorkOrderVerb::ScaffoldHeight, ServerTallestBuiltMetres());
}

// Flood-fills each group of finished pieces that share connection points, and takes the tallest
// group's span from lowest to highest point. Pending pieces neither count nor link groups.
int ScaffoldManager::ServerTallestBuiltMetres() const {
    OrderedSet<int> visited;
    int tallest = 0; // in steps
    for (const auto& [first, firstPiece] : _grid->pieces) {
        if (!firstPiece.AllBoltsPlaced() || !visited.Add(first)) continue;
        // Without any points, low stays above high, and the check after the loop skips the group
        // before the subtraction could overflow.
        int low = INT32_MAX, high = INT32_MIN;
        std::vector<int> open{first};
        while (!open.empty()) {
            const ScaffoldPieceData& piece = *_grid->GetPiece(open.back());
            open.pop_back();
            for (ConnectionPointId point : piece.GetConnectionPoints(_grid->DefinitionOf(piece))) {
                low = std::min(low, point.heightIndex), high = std::max(high, point.heightIndex);
                for (int id : _grid->GetPiecesAtConnection(point))
                    if (_grid->GetPiece(id)->AllBoltsPlaced() && visited.Add(id)) open.push_back(id);
            }
        }
        if (low < high) tallest = std::max(tallest, high - low);
    }
    // Rounds down to whole metres: three steps of 1.5 m give 4. The 0.01 keeps a product just
    // below a whole metre from losing that metre.
    return FloorToInt(float(tallest) * ConnectionPointId::Step + 0.01f);
}

Vector3 ScaffoldManager::PlacementGatePoint(const ScaffoldPieceData& piece) const {
    std::vector<ConnectionPointId> points = piece.GetConnectionPoints(_grid->DefinitionOf(piece));
    if (points.empty()) return _grid->AnchorOf(piece);
    // Starts at the first point so that the origin isn't included by accident. Unlike an average,
    // the box's centre doesn't shift towards crowded points: x values 0, 0 and 3 give 1.5, not 1.
    Bounds bounds{_grid->ConnectionToWorld(points[0]), _grid->ConnectionToWorld(points[0])};
    for (ConnectionPointId point : points) bounds.Encapsulate(_grid->ConnectionToWorld(point));
    return bounds.Center();
}

bool ScaffoldManager::IsWithinPlacementRadius(const ScaffoldPieceData& piece) const {
    Vector3 point = PlacementGatePoint(piece);
    float distance = Vector2{point.x, point.z}.Length();
    // With the default radii, a piece 10 m from the axis passes. If groundInnerRadius were 12, it
    // would fail in the bottom row but still pass higher up.
    return distance >= placementInnerRadius && (!piece.IsGrounded() || distance >= groundInnerRadius) &&
           (placementOuterRadius <= 0 || distance <= placementOuterRadius);
}

bool ScaffoldManager::IsFarAway(Vector3 place) const {
    constexpr float Near = 3;
    // With the default outer radius of 30, this begins beyond 33 m. Without an outer limit nothing
    // is far away.
    return placementOuterRadius > 0 && Vector2{place.x, place.z}.Length() > placementOuterRadius + Near;
}

ScaffoldSaveData ScaffoldManager::GetSaveData() const {
    ScaffoldSaveData data{.nextPieceId = _grid->nextPieceId};
    for (const auto& [id, piece] : _grid->pieces) data.pieces.push_back(piece);
    return data;
}

void ScaffoldManager::LoadFromSnapshot(const ScaffoldSaveData& data) {
    // Destroyed directly rather than through DestroyVisual, so replacing a scaffold leaves no
    // debris.
    for (auto& [id, visual] : _visuals)
        if (visual) Destroy(visual->gameObject);
    _visuals.Clear();
    _grid->Clear();
    _cascadePending.Clear(); // its ids might belong to other pieces now
    _falling.clear();
    if (data.pieces.empty()) return;
    _grid->nextPieceId = Clamp(data.nextPieceId, 0, MostIds);
    size_t leftOut = 0;
    // Each piece is checked against those already registered, so of two that overlap the earlier
    // one stays.
    for (const ScaffoldPieceData& piece : data.pieces)
        if (MayStand(piece))
            Register(piece);
        else
            ++leftOut;
    if (leftOut > 0) LogWarning("[ScaffoldManager] left out {} piece(s) that can't be placed there", leftOut);
    // Stability and connections depend on neighbours, so they wait until all pieces are in.
    RecalculateStability();
    for (auto& [id, visual] : _visuals) visual->UpdateConnectionVisuals(*_grid);
}
