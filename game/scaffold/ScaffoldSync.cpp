/*
 * Carries changes to pieces and bolts from a player's request to all peers. On the server a
 * Request method calls its Server method directly; elsewhere it sends a command, whose handler
 * calls the same method once CanHammer agrees. The Server methods check their arguments against
 * the grid, change it through the manager's Apply methods and send an RPC with the outcome. A
 * piece that can't hold goes through ServerCollapse, which also loosens what was bolted to it and
 * queues its neighbours.
 */
#include "game/scaffold/ScaffoldSync.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/flight/FlightVolume.h"
#include "game/player/PlayerController.h"
#include "game/player/items/ClientHands.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/StabilityCalculator.h"

COMPONENT_CLASS(ScaffoldSync) {
    // Awake takes the manager from the same object.
    type.Requires<ScaffoldManager>();
    // Open to any client, so each handler has to check the sender itself.
    COMMAND(CmdRequestPlaceBolt, AnyClient);
    COMMAND(CmdRequestTightenBolt, AnyClient);
    COMMAND(CmdRequestLoosenBolt, AnyClient);
    COMMAND(CmdRequestRemovePendingPiece, AnyClient);
    RPC(RpcPlace);
    RPC(RpcPlacePreBuilt);
    RPC(RpcRemove);
    RPC(RpcPlaceBolt);
    RPC(RpcUnplaceBolt);
    RPC(RpcSetBolt);
    RPC(RpcResetScaffold);
    TARGET(TargetLoadSnapshot);
}

static PeerLocal<Event<Vector3>> s_boltWorked;
Event<Vector3>& ScaffoldSync::ServerBoltWorked() { return *s_boltWorked; }

// Anything else would stay in the grid, and in the save.
static bool IsAmount(float tightness) { return IsFinite(tightness) && tightness >= 0; }

void ScaffoldSync::Awake() { _manager = gameObject.Get<ScaffoldManager>(); }

void ScaffoldSync::RequestPlaceBolt(int pieceId, int boltIndex, float initialTightness) {
    // The host is a player too: its own connection takes the place of a command's sender, so that
    // it gets the credit and the tips.
    if (IsServer())
        ServerPlaceBolt(pieceId, boltIndex, initialTightness, NetworkServer::OwnClient());
    else
        Send<&ScaffoldSync::CmdRequestPlaceBolt>(pieceId, boltIndex, initialTightness);
}
void ScaffoldSync::RequestTightenBolt(int pieceId, int boltIndex, float amount) {
    if (IsServer())
        ServerTightenBolt(pieceId, boltIndex, amount, NetworkServer::OwnClient());
    else
        Send<&ScaffoldSync::CmdRequestTightenBolt>(pieceId, boltIndex, amount);
}
void ScaffoldSync::RequestLoosenBolt(int pieceId, int boltIndex, float amount) {
    if (IsServer())
        ServerLoosenBolt(pieceId, boltIndex, amount);
    else
        Send<&ScaffoldSync::CmdRequestLoosenBolt>(pieceId, boltIndex, amount);
}
void ScaffoldSync::RequestRemovePendingPiece(int pieceId) {
    if (IsServer())
        ServerRemovePendingPiece(pieceId);
    else
        Send<&ScaffoldSync::CmdRequestRemovePendingPiece>(pieceId);
}

bool ScaffoldSync::CanHammer(const Connection& client, int pieceId) const {
    // The client sends only an id; the point to be struck is worked out from the server's grid.
    return ClientHands::Strike(client, {SwingToolKind::Hammer}, _manager->GetPieceConnectionCenter(pieceId));
}
void ScaffoldSync::CmdRequestPlaceBolt(Connection& sender, int pieceId, int boltIndex, float tightness) {
    if (CanHammer(sender, pieceId)) ServerPlaceBolt(pieceId, boltIndex, tightness, &sender);
}
void ScaffoldSync::CmdRequestTightenBolt(Connection& sender, int pieceId, int boltIndex, float amount) {
    if (CanHammer(sender, pieceId)) ServerTightenBolt(pieceId, boltIndex, amount, &sender);
}
void ScaffoldSync::CmdRequestLoosenBolt(Connection& sender, int pieceId, int boltIndex, float amount) {
    if (CanHammer(sender, pieceId)) ServerLoosenBolt(pieceId, boltIndex, amount);
}
void ScaffoldSync::CmdRequestRemovePendingPiece(Connection& sender, int pieceId) {
    if (CanHammer(sender, pieceId)) ServerRemovePendingPiece(pieceId);
}

bool ScaffoldSync::ServerPlace(PieceType type, Vector3Int cell, uint8_t rotation) {
    SERVER_ONLY(false);
    if (!_manager->Grid().ValidatePlacement(type, cell, rotation)) return false;
    // The id is chosen here and sent along, so that later messages about this piece mean the same
    // one everywhere.
    int pieceId = _manager->ApplyPlace(type, cell, rotation);
    Send<&ScaffoldSync::RpcPlace>(pieceId, type, cell, rotation);
    return true;
}

// Clients never see a piece that can't stay up.
bool ScaffoldSync::ServerPlacePreBuilt(PieceType type, Vector3Int cell, uint8_t rotation,
                                       Connection* builder) {
    SERVER_ONLY(false);
    const ScaffoldGrid& grid = _manager->Grid();
    if (!grid.ValidatePlacement(type, cell, rotation)) return false;
    int pieceId = _manager->ApplyPlace(type, cell, rotation);
    // The bolts go in before stability is read, because a piece needs them to hold.
    for (int i = 0; i < grid.GetDefinition(type)->BoltedSlotCount(); ++i)
        _manager->ApplyPlaceBolt(pieceId, i, 1, false);

    float stability = StabilityCalculator::GetPieceStability(grid, pieceId);
    LogInfo("[ScaffoldSync] PreBuilt piece {} ({}) at ({}, {}, {}), stability={}", pieceId,
            TypeOf<PieceType>().Names()[size_t(type)], cell.x, cell.y, cell.z, stability);
    if (stability <= 0) {
        ServerCollapse(pieceId);
        ServerTell(builder, "Tip_ScaffoldCollapsed");
        return false;
    }
    Send<&ScaffoldSync::RpcPlacePreBuilt>(pieceId, type, cell, rotation);
    // Counted at once, since the piece is complete. One that is bolted by hand counts with its
    // last bolt, in ServerPlaceBolt.
    DailyTaskManager::ServerReport(WorkOrderVerb::PlaceScaffold, 1);
    return true;
}

void ScaffoldSync::ServerRemove(int pieceId) {
    SERVER_ONLY();
    if (!_manager->Grid().GetPiece(pieceId)) return;
    ServerCollapse(pieceId);
}

bool ScaffoldSync::ServerRemovePendingPiece(int pieceId) {
    SERVER_ONLY(false);
    // Bolts that are placed but have no tightness don't prevent this. The piece is simply taken
    // out, without the wave through its neighbours that ServerCollapse starts.
    if (!_manager->Grid().GetPiece(pieceId) || _manager->Grid().CountTightBolts(pieceId) > 0) return false;
    _manager->ApplyRemove(pieceId);
    BroadcastRemove(pieceId);
    return true;
}

void ScaffoldSync::ServerPlaceBolt(int pieceId, int boltIndex, float initialTightness, Connection* builder) {
    SERVER_ONLY();
    const ScaffoldGrid& grid = _manager->Grid();
    const ScaffoldPieceData* piece = grid.GetPiece(pieceId);
    // A bolt that is already in is refused, so a repeated request is neither broadcast nor
    // credited twice.
    if (!piece || !IsAmount(initialTightness) || boltIndex < 0 ||
        boltIndex >= int(piece->boltPlaced.size()) || piece->boltPlaced[size_t(boltIndex)])
        return;
    initialTightness = Clamp01(initialTightness);
    _manager->ApplyPlaceBolt(pieceId, boltIndex, initialTightness, true);
    Send<&ScaffoldSync::RpcPlaceBolt>(pieceId, boltIndex, initialTightness);
    ServerBoltWorked().Raise(_manager->GetPieceConnectionCenter(pieceId));
    if (initialTightness >= 1) ReportTightened(*piece, builder);

    // The piece is judged only once its last bolt is in: it then either counts as work done or
    // comes down.
    if (!piece->AllBoltsPlaced()) return;
    if (StabilityCalculator::GetPieceStability(grid, pieceId) > 0)
        return DailyTaskManager::ServerReport(WorkOrderVerb::PlaceScaffold, 1);
    ServerCollapse(pieceId);
    ServerTell(builder, "Tip_ScaffoldCollapsed");
}

void ScaffoldSync::ServerTightenBolt(int pieceId, int boltIndex, float amount, Connection* worker) {
    SERVER_ONLY();
    const ScaffoldPieceData* piece = _manager->Grid().GetPiece(pieceId);
    if (!piece || !piece->HasBolt(boltIndex) || !IsAmount(amount)) return;
    // Credit is given only for crossing the full mark: 0.75 with 0.5 added is clamped to 1 and
    // reported, while another stroke goes from 1 to 1 and neither reports nor raises the event.
    float before = piece->Tightness(boltIndex), now = Clamp01(before + amount);
    SetBolt(pieceId, boltIndex, now, true);
    if (now > before) ServerBoltWorked().Raise(_manager->GetPieceConnectionCenter(pieceId));
    if (before < 1 && now >= 1) ReportTightened(*piece, worker);
}

void ScaffoldSync::ServerLoosenBolt(int pieceId, int boltIndex, float amount) {
    SERVER_ONLY();
    const ScaffoldPieceData* piece = _manager->Grid().GetPiece(pieceId);
    if (!piece || !piece->HasBolt(boltIndex) || !IsAmount(amount)) return;
    float tightness = piece->Tightness(boltIndex);
    // While the piece still lacks a bolt, loosening a tight one takes it out entirely, whatever
    // the amount.
    if (tightness > 0 && !piece->AllBoltsPlaced()) { // it is removed again
        _manager->ApplyUnplaceBolt(pieceId, boltIndex, true);
        return Send<&ScaffoldSync::RpcUnplaceBolt>(pieceId, boltIndex);
    }
    // Stops at zero: 0.3 loosened by 0.5 gives 0. A bolt that is already loose isn't sent again,
    // but the piece is still checked below.
    if (tightness > 0) SetBolt(pieceId, boltIndex, Max(0, tightness - amount), true);
    // Even if the piece itself holds, its neighbours may have relied on this bolt, so they are
    // queued.
    if (StabilityCalculator::LacksBolts(_manager->Grid(), pieceId))
        ServerCollapse(pieceId);
    else
        _manager->EnqueueCascadeNeighbors(pieceId);
}

void ScaffoldSync::SetBolt(int pieceId, int boltIndex, float tightness, bool playSound) {
    _manager->ApplySetBolt(pieceId, boltIndex, tightness, playSound);
    Send<&ScaffoldSync::RpcSetBolt>(pieceId, boltIndex, tightness, playSound);
}

// Callers must make sure that the bolt has just become fully tight, as each call counts as one
// more.
void ScaffoldSync::ReportTightened(const ScaffoldPieceData& piece, const Connection* worker) {
    DailyTaskManager::ServerReport(WorkOrderVerb::TightenBolts, 1);
    ShiftSummaryManager::ServerReportWork(worker, WorkCategory::Bolt, 1);
    if (_manager->Grid().LacksOnlyIdleBolts(piece)) ServerTell(worker, "Tip_BoltWithoutHold");
}

void ScaffoldSync::ServerCollapse(int pieceId) {
    if (!_manager->Grid().GetPiece(pieceId)) return;
    // The order matters: these steps look the piece up by its id, so it has to stay in the grid
    // until they are done. Clients likewise hear of the loosened bolts before the removal.
    for (auto [otherId, boltIndex] : _manager->FindBoltsConnectedTo(pieceId))
        SetBolt(otherId, boltIndex, 0, false);
    _manager->EnqueueCascadeNeighbors(pieceId);
    RefreshFlightVolume(*_manager->Grid().GetPiece(pieceId));
    _manager->ApplyRemove(pieceId);
    BroadcastRemove(pieceId);
}

ScaffoldSync::ShakenBolts ScaffoldSync::ServerShakeBolts(float boltFraction, float fullyLooseShare,
                                                         int maxBolts, Vector2 partialLoss) {
    SERVER_ONLY({});
    // Written this way round so that NaN is refused too.
    if (!(boltFraction > 0)) return {};
    std::vector<std::pair<int, int>> bolts;
    for (const auto& [id, piece] : _manager->Grid().pieces)
        for (int i = 0; piece.AllBoltsPlaced() && i < int(piece.boltTightness.size()); ++i)
            if (piece.Tightness(i) > 0) bolts.emplace_back(id, i);

    int count = int(bolts.size());
    // Rounded up, so that a small fraction still shakes one bolt. Of 10 bolts, 0.25 gives 2.5 and
    // so 3; a limit of 2 lowers that to 2, and a loose share of 0.3 then makes 0.6, rounded to 1.
    int shaken = std::min(count, CeilToInt(Clamp01(boltFraction) * float(count)));
    if (maxBolts >= 1) shaken = std::min(shaken, maxBolts);
    int loosened = std::min(shaken, RoundToInt(Clamp01(fullyLooseShare) * float(shaken)));
    // The two limits may come in either order: (0.6, 0.2) means 0.2 to 0.6. The upper one stops at
    // 0.95, so that some tightness remains, unless the lower one is higher still.
    float least = Clamp01(Min(partialLoss.x, partialLoss.y));
    float most = Max(least, Min(0.95f, Max(partialLoss.x, partialLoss.y)));

    Random& random = Dice();
    // After shuffling, the first entries are a random choice, and the first of those come fully
    // loose.
    Shuffle(bolts, random);
    for (int i = 0; i < shaken; ++i) {
        auto [pieceId, bolt] = bolts[size_t(i)];
        const ScaffoldPieceData* piece = _manager->Grid().GetPiece(pieceId); // others could have fallen on it
        float tightness = piece ? piece->Tightness(bolt) : 0;
        // The amount is what is lost, as a share of what the bolt has: 0.8 with a factor of 0.25
        // loses 0.2 and keeps 0.6.
        if (tightness > 0)
            ServerLoosenBolt(pieceId, bolt, i < loosened ? tightness : tightness * random.Float(least, most));
    }
    return {shaken, loosened};
}

void ScaffoldSync::ServerTell(const Connection* worker, const char* tip) {
    // Does nothing if the connection has no player.
    if (PlayerController* player = PlayerController::Of(worker)) player->ServerShowTip(tip);
}

void ScaffoldSync::RefreshFlightVolume(const ScaffoldPieceData& piece) const {
    const ScaffoldGrid& grid = _manager->Grid();
    // The cell must be read with the piece's own cell width: {0, 0, 0} lies at x = -27 for full
    // cells but -28.5 for half ones. Only a box around that place is rebuilt.
    Vector3 place = grid.CellToWorld(piece.gridCell, grid.GetDefinition(piece.type)->halfCellXZ);
    if (FlightVolume* air = FlightVolume::Instance()) air->Rebuild(Bounds::Around(place, {6, 6, 6}));
}
