#include "game/scaffold/ScaffoldGrid.h"

#include "engine/base/Log.h"
#include "game/scaffold/PlacementValidator.h"

ScaffoldGrid::ScaffoldGrid(Vector3Int gridSize, std::shared_ptr<const Definitions> definitions)
    : gridSize(gridSize), worldOrigin(OriginFor(gridSize)), _definitions(std::move(definitions)) {}

Vector3 ScaffoldGrid::OriginFor(Vector3Int gridSize) {
    constexpr float step = ConnectionPointId::Step;
    return {float(1 - gridSize.x) * step, 0, float(1 - gridSize.z) * step};
}

Vector3 ScaffoldGrid::CellToWorld(Vector3Int cell, bool halfCellXZ) const {
    return worldOrigin + ScaffoldPieceData{.gridCell = cell}.GetWorldPosition(halfCellXZ);
}

Vector3Int ScaffoldGrid::WorldToCell(Vector3 world) const {
    Vector3 local = (world - worldOrigin) / ConnectionPointId::Step;
    return {FloorToInt(local.x / 2), FloorToInt(local.y), FloorToInt(local.z / 2)};
}

Vector3 ScaffoldGrid::AnchorOf(const ScaffoldPieceData& piece) const {
    return CellToWorld(piece.gridCell, DefinitionOf(piece).halfCellXZ);
}

const ScaffoldPieceDefinition* ScaffoldGrid::GetDefinition(PieceType type) const {
    const auto* definition = _definitions->Find(type);
    return definition ? definition->get() : nullptr;
}

const ScaffoldPieceDefinition& ScaffoldGrid::DefinitionOf(const ScaffoldPieceData& piece) const {
    static const ScaffoldPieceDefinition unknown;
    const ScaffoldPieceDefinition* definition = GetDefinition(piece.type);
    return definition ? *definition : unknown;
}

const ScaffoldPieceData* ScaffoldGrid::GetPiece(int id) const { return pieces.Find(id); }

const std::vector<int>& ScaffoldGrid::GetPiecesAtConnection(ConnectionPointId point) const {
    static const std::vector<int> nobody;
    const std::vector<int>* ids = connectionMap.Find(point);
    return ids ? *ids : nobody;
}

bool ScaffoldGrid::IsInside(PieceType type, Vector3Int cell) const {
    const ScaffoldPieceDefinition* definition = GetDefinition(type);
    int scale = definition && definition->halfCellXZ ? 2 : 1;
    return definition && cell.x >= 0 && cell.x < gridSize.x * scale && cell.y >= 0 && cell.y < gridSize.y &&
           cell.z >= 0 && cell.z < gridSize.z * scale;
}

bool ScaffoldGrid::ValidatePlacement(PieceType type, Vector3Int cell, uint8_t rotation) const {
    return IsInside(type, cell) && PlacementValidator::Validate(*this, type, cell, rotation);
}

int ScaffoldGrid::PlacePiece(PieceType type, Vector3Int cell, uint8_t rotation) {
    ScaffoldPieceData piece{.pieceId = nextPieceId, .type = type, .gridCell = cell, .rotation = rotation};
    piece.InitBolts(DefinitionOf(piece).BoltedSlotCount());
    PlacePieceWithId(piece);
    return piece.pieceId;
}

void ScaffoldGrid::PlacePieceWithId(ScaffoldPieceData data) {
    int id = data.pieceId;
    if (!pieces.Add(id, std::move(data))) return;
    const ScaffoldPieceData& piece = *pieces.Find(id);
    nextPieceId = std::max(nextPieceId, id + 1);

    ScaffoldCell& cell = cells[piece.gridCell];
    cell.position = piece.gridCell;
    cell.pieceIds.push_back(id);
    cell.isGrounded = piece.IsGrounded();

    if (piece.AllBoltsPlaced()) RegisterStructure(piece);
    for (ConnectionPointId point : piece.GetBoltedPoints(DefinitionOf(piece)))
        if (HasPieceAtConnection(point)) Register(id, point);
}

std::optional<ScaffoldPieceData> ScaffoldGrid::RemovePiece(int id) {
    const ScaffoldPieceData* found = GetPiece(id);
    if (!found) return {};
    ScaffoldPieceData piece = *found;
    pieces.Erase(id);
    ScaffoldCell& cell = cells[piece.gridCell];
    std::erase(cell.pieceIds, id);
    if (cell.pieceIds.empty()) cells.Erase(piece.gridCell);

    std::vector<ConnectionPointId> points = piece.GetConnectionPoints(DefinitionOf(piece));
    for (ConnectionPointId point : points) Unregister(id, point);
    DeactivateOrphanedBolts(points);
    return piece;
}

bool ScaffoldGrid::OffersStructure(const ScaffoldPieceData& piece, ConnectionPointId point) const {
    if (!piece.AllBoltsPlaced() || (piece.IsGrounded() && point.heightIndex == 0)) return false;
    const ScaffoldPieceDefinition& definition = DefinitionOf(piece);
    return std::ranges::any_of(definition.StructuralSlots(), [&](const ConnectionSlotDef& slot) {
        return piece.SlotToConnectionPoint(slot, definition.halfCellXZ) == point;
    });
}

void ScaffoldGrid::Register(int id, ConnectionPointId point) {
    std::vector<int>& ids = connectionMap[point];
    if (std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
}

void ScaffoldGrid::Unregister(int id, ConnectionPointId point) {
    std::vector<int>* ids = connectionMap.Find(point);
    if (ids && std::erase(*ids, id) && ids->empty()) connectionMap.Erase(point);
}

void ScaffoldGrid::RegisterStructure(const ScaffoldPieceData& piece) {
    std::vector<ConnectionPointId> points = piece.GetStructuralPoints(DefinitionOf(piece));
    std::erase_if(points, [&](ConnectionPointId point) { return !OffersStructure(piece, point); });
    for (ConnectionPointId point : points) Register(piece.pieceId, point);
    ActivatePendingBolts(points);
}

void ScaffoldGrid::ActivatePendingBolts(std::span<const ConnectionPointId> occupied) {
    if (occupied.empty()) return;
    for (const auto& [id, piece] : pieces) {
        const ScaffoldPieceDefinition& definition = DefinitionOf(piece);
        for (const ConnectionSlotDef& bolt : definition.BoltedSlots()) {
            ConnectionPointId point = piece.SlotToConnectionPoint(bolt, definition.halfCellXZ);
            if (std::ranges::find(occupied, point) != occupied.end()) Register(id, point);
        }
    }
}

// A bolt with nothing left to hold is deactivated.
void ScaffoldGrid::DeactivateOrphanedBolts(std::span<const ConnectionPointId> left) {
    for (ConnectionPointId point : left)
        if (std::ranges::none_of(GetPiecesAtConnection(point),
                                 [&](int id) { return OffersStructure(*GetPiece(id), point); }))
            connectionMap.Erase(point);
}

bool ScaffoldGrid::PlaceBolt(int id, int boltIndex) {
    ScaffoldPieceData* piece = pieces.Find(id);
    if (!piece || boltIndex < 0 || boltIndex >= int(piece->boltPlaced.size())) return false;
    piece->boltPlaced[size_t(boltIndex)] = true;
    if (!piece->AllBoltsPlaced()) return false;
    std::vector<ConnectionPointId> points = piece->GetStructuralPoints(DefinitionOf(*piece));
    for (size_t i = 0; i < points.size(); ++i)
        if (OffersStructure(*piece, points[i]))
            LogInfo("[Grid] all bolts placed on piece {}, registering structural {}: {}", id, i,
                    points[i].ToString());
    RegisterStructure(*piece);
    return true;
}

void ScaffoldGrid::SetBoltTightness(int id, int boltIndex, float tightness) {
    ScaffoldPieceData* piece = pieces.Find(id);
    if (piece && boltIndex >= 0 && boltIndex < int(piece->boltTightness.size()))
        piece->boltTightness[size_t(boltIndex)] = Clamp01(tightness);
}

void ScaffoldGrid::UnplaceBolt(int id, int boltIndex) {
    ScaffoldPieceData* piece = pieces.Find(id);
    if (!piece || boltIndex < 0 || boltIndex >= int(piece->boltPlaced.size())) return;
    piece->boltPlaced[size_t(boltIndex)] = false;
    SetBoltTightness(id, boltIndex, 0);
}

int ScaffoldGrid::CountFirm() const {
    return int(std::ranges::count_if(pieces, [](const auto& each) { return each.value.AllBoltsPlaced(); }));
}

const ScaffoldPieceData* ScaffoldGrid::FindPlanned() const {
    for (const auto& [id, piece] : pieces)
        if (!piece.AllBoltsPlaced()) return &piece;
    return nullptr;
}

int ScaffoldGrid::CountTightBolts(int id) const {
    const ScaffoldPieceData* piece = GetPiece(id);
    return piece ? int(std::ranges::count_if(piece->boltTightness, [](float t) { return t > 0; })) : 0;
}

bool ScaffoldGrid::HasHold(const ScaffoldPieceData& piece, ConnectionPointId bolt) const {
    return std::ranges::any_of(GetPiecesAtConnection(bolt), [&](int other) {
        return other != piece.pieceId && OffersStructure(*GetPiece(other), bolt);
    });
}

bool ScaffoldGrid::LacksOnlyIdleBolts(const ScaffoldPieceData& piece) const {
    if (piece.IsGrounded() || piece.AllBoltsPlaced()) return false;
    std::vector<ConnectionPointId> points = piece.GetBoltedPoints(DefinitionOf(piece));
    for (int i = 0; i < int(points.size()); ++i)
        if (piece.Tightness(i) < 1 && HasHold(piece, points[size_t(i)])) return false;
    return true;
}

int ScaffoldGrid::CountConnectedTightBolts(int id) const {
    const ScaffoldPieceData* piece = GetPiece(id);
    if (!piece) return 0;
    std::vector<ConnectionPointId> points = piece->GetBoltedPoints(DefinitionOf(*piece));
    int count = 0;
    for (int i = 0; i < int(points.size()); ++i)
        count += piece->Tightness(i) > 0 && HasHold(*piece, points[size_t(i)]);
    return count;
}

void ScaffoldGrid::Clear() {
    pieces.Clear(), cells.Clear(), connectionMap.Clear(), pieceStability.Clear();
    nextPieceId = 0;
}
