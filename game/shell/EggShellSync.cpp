/*
 * Takes hits and peels from tools on any peer, judges them on the server and has all peers carry
 * out what was accepted. A host's request goes straight to the ServerProcess methods; a client's
 * arrives as a command that is checked first. Accepted hits wait in _ownHits for the host's own
 * shell while the same orders go out to clients, which queue them in _replayBuffer and work them
 * off in ApplyHeld. Heals and softenings share one counter and must follow the hits sent before
 * them, so the server applies its waiting hits first.
 */
#include "game/shell/EggShellSync.h"

#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/net/ClientAllowance.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/FrameBudget.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/broadcast/PADirector.h"
#include "game/day/NightOrder.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/items/ClientHands.h"
#include "game/save/SaveManager.h"
#include "game/services/Achievements.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/PeeledChunk.h"
#include "game/terrain/EggTerrainSync.h"

COMPONENT_CLASS(EggShellSync) {
    PRIVATE_FIELDS(peeledChunkPrefab, sealedShellAnnouncementId, minHitThreshold, maxHitThreshold,
                   maxPeelStrength, healShellOvernight, shellHealSplitDepth);
    type.Requires<EggShellManager>();
    COMMAND(CmdHitChunk, AnyClient);
    COMMAND(CmdPeelHit, AnyClient);
    COMMAND(CmdPeelChunk, AnyClient);
    RPC(RpcHitChunk);
    RPC(RpcPeelProgress);
    RPC(RpcHeal);
    RPC(RpcSoftenScars);
    TARGET(TargetExpectReplay);
    TARGET(TargetNoReplayNeeded);
    TARGET(TargetReplayChunk);
    COMMAND(CmdShellReplayDone, AnyClient);
    RPC(RpcResetShell);
}

namespace {
constexpr int HealBudgetMs = 4;
PeerLocal<Event<Vector3>> s_mined, s_peeled;
PeerLocal<Event<float>> s_peeledArea;
// Before the first hit, the time lies a billion seconds back: at 20 s, the last hit seems
// 1,000,000,020 s old.
struct HitTime {
    double value = -1e9;
};
PeerLocal<HitTime> s_localHitRequestTime;

Routine SpendNight() {
    if (EggShellSync* shell = GameObject::Find<EggShellSync>()) co_await shell->ServerSpendNight();
}
NightHook s_night(NightStep::HealShell, "EggShellSync", &SpendNight);
}

Event<Vector3>& EggShellSync::ServerShellMined() { return *s_mined; }
Event<Vector3>& EggShellSync::ServerShellPeeled() { return *s_peeled; }
Event<float>& EggShellSync::ServerShellPeeledArea() { return *s_peeledArea; }
double EggShellSync::LocalHitRequestTime() { return s_localHitRequestTime->value; }

void EggShellSync::Awake() { _shell = gameObject.Get<EggShellManager>(); }

void EggShellSync::OnServerStart() {
    NetworkServer::Disconnected().Add(this, [this](Connection& client) { Forget(client); });
}
void EggShellSync::OnServerStop() { NetworkServer::Disconnected().Remove(this); }

// A heal counts as replaying too, as the session tests rely on, so hits, peels and further heals
// are refused until it ends.
bool EggShellSync::ServerWorldBusy() const { return _shell->IsReplaying() || SaveManager::LoadInProgress(); }

int EggShellSync::PeeledChunkLayer() const {
    return _peeledChunkPrefab ? _peeledChunkPrefab->gameObject.Layer() : 0;
}

void EggShellSync::RequestHitChunk(int chunkId, float threshold, std::optional<Vector3> place) {
    // Noted before anything is checked or sent, so a swing that the server later refuses counts as
    // well.
    s_localHitRequestTime->value = Time::Unscaled();
    // The host's own hits skip the allowance, the reach check and the clamp of CmdHitChunk: a
    // threshold of 1000 stays 1000.
    if (IsServer()) return ServerProcessHit(chunkId, threshold, NetworkServer::OwnClient());
    Vector3 middle;
    // Without a place, the chunk's middle as this client has it lets the server find what is there
    // now. If that is unknown too, nothing is sent.
    if (place || _shell->TryGetChunkWorldCenter(chunkId, middle))
        Send<&EggShellSync::CmdHitChunk>(chunkId, threshold, place.value_or(middle));
}

void EggShellSync::RequestPeelHit(int chunkId, float peelStrength, NetworkIdentity* peeler) {
    if (IsServer())
        ServerProcessPeelHit(chunkId, peelStrength, peeler);
    else
        Send<&EggShellSync::CmdPeelHit>(chunkId, peelStrength);
}

void EggShellSync::RequestPeelChunk(int chunkId, NetworkIdentity* peeler) {
    if (IsServer())
        ServerProcessPeel(chunkId, peeler);
    else
        Send<&EggShellSync::CmdPeelChunk>(chunkId);
}

// On a slow line, fast tools also strike at a chunk that their last blow has already split here. Then they hit what is
// in that place now.
void EggShellSync::CmdHitChunk(Connection& sender, int chunkId, float threshold, Vector3 place) {
    if (!ClientAllowance::Work().Take(sender)) return;
    if (!_shell->HasChunk(chunkId))
        if (const EggShellChunk* part = _shell->ActiveChunkAt(place)) chunkId = part->ChunkId();
    Vector3 middle;
    // Reach is judged by the middle of the chunk that will be hit. The place that the client named
    // serves only to find that chunk.
    if (!_shell->TryGetChunkWorldCenter(chunkId, middle)) return;
    if (!ClientHands::Strike(sender, {SwingToolKind::Pickaxe}, middle)) return;
    // NaN, infinity and negative numbers pass unchanged, because ServerProcessHit refuses them; a
    // clamp would turn -1 into a valid 0.5. With the default limits, 0 becomes 0.5 and 1000
    // becomes 1.
    if (IsFinite(threshold) && threshold >= 0)
        threshold = Clamp(threshold, _minHitThreshold, _maxHitThreshold);
    ServerProcessHit(chunkId, threshold, &sender);
}
void EggShellSync::CmdPeelHit(Connection& sender, int chunkId, float peelStrength) {
    if (!ClientAllowance::Work().Take(sender) || !CanPeel(sender, chunkId)) return;
    // Only the upper end is cut, by default from 1000 to 1. ServerProcessPeelHit refuses what is
    // zero, negative or not finite.
    if (IsFinite(peelStrength)) peelStrength = Min(peelStrength, _maxPeelStrength);
    ServerProcessPeelHit(chunkId, peelStrength, sender.Player());
}
void EggShellSync::CmdPeelChunk(Connection& sender, int chunkId) {
    if (ClientAllowance::Work().Take(sender) && CanPeel(sender, chunkId))
        ServerProcessPeel(chunkId, sender.Player());
}
bool EggShellSync::CanPeel(const Connection& client, int chunkId) const {
    const EggShellChunk* chunk = _shell->PeelableChunk(chunkId);
    return chunk &&
           ClientHands::Strike(client, {SwingToolKind::Chisel, SwingToolKind::Peel}, chunk->WorldCenter());
}

// Hits by the host, by clients and by blasts all end here. An accepted hit isn't carried out at
// once: SendHit queues it, so the chunk may still be whole when this returns.
void EggShellSync::ServerProcessHit(int chunkId, float threshold, Connection* hitter) {
    SERVER_ONLY();
    if (!IsFinite(threshold) || threshold < 0) return; // it would stay in the log
    if (ServerWorldBusy() || !_shell->HasChunk(chunkId)) return;
    if (_shell->IsChunkUnbreakable(chunkId)) return ServerNoteSealedShell();

    // No hitter means a blast, which raises no event. A player's hit raises it even if the shell
    // then absorbs the blow.
    if (Vector3 centre; hitter && _shell->TryGetChunkWorldCenter(chunkId, centre))
        ServerShellMined().Raise(centre);
    // An absorbed hit isn't sent to anybody, but still counts as a hit and as work below.
    if (!_shell->ServerAbsorbHit(chunkId)) {
        SendHit(chunkId, threshold);
        Achievements::ServerGrant(hitter, "FIRST_VAZIR");
    }
    ShiftSummaryManager::ServerReportHit(hitter);
    ShiftSummaryManager::ServerReportWork(hitter, WorkCategory::SplitShell, 1);
}

void EggShellSync::ServerBlastChunk(int chunkId, float threshold) {
    ServerProcessHit(chunkId, threshold, nullptr);
}

void EggShellSync::ServerSplitChunkSilent(int chunkId, float threshold) {
    SERVER_ONLY();
    if (!ServerWorldBusy() && _shell->HasChunk(chunkId)) SendHit(chunkId, threshold);
}

// The host's own shell splits when its client gets the hit, so that tools can finish with the chunk that they hit.
// Anything that needs the shell as clients will have it applies the hits first.
void EggShellSync::SendHit(int chunkId, float threshold) {
    // Each entry has one RPC on its way. The first to come back applies all that wait: after three
    // hits in one frame, the other two RPCs find the queue empty.
    _ownHits.emplace_back(chunkId, threshold);
    Send<&EggShellSync::RpcHitChunk>(chunkId, threshold);
}

void EggShellSync::ApplyOwnHits() {
    while (!_ownHits.empty()) {
        auto [chunkId, threshold] = _ownHits.front();
        _ownHits.pop_front();
        _shell->NetworkRequestSplit(chunkId, threshold);
    }
}

void EggShellSync::ServerNoteSealedShell() {
    SERVER_ONLY();
    PlaytestReport::SealedShellHit();
    PADirector::ServerAnnounceOnce(_sealedShellAnnouncementId);
}

void EggShellSync::ServerProcessPeelHit(int chunkId, float peelStrength, NetworkIdentity* peeler) {
    SERVER_ONLY();
    if (!IsFinite(peelStrength) || peelStrength <= 0) return; // the log would take it for a split
    if (ServerWorldBusy()) return;
    if (!_shell->HasPeelableChunk(chunkId))
        return LogInfo("[Peel:Server] PeelHit chunk {} not in peelable dict", chunkId);
    PlaytestReport::PeelHit();
    // The amount is sent, not the sum, and each client adds it to its own chunk. The blow that
    // completes the peel sends no progress, since the chunk then leaves as a piece.
    if (_shell->AddPeelProgress(chunkId, peelStrength))
        ServerProcessPeel(chunkId, peeler);
    else
        Send<&EggShellSync::RpcPeelProgress>(chunkId, peelStrength);
}

// Clients learn about it from the piece that flies off.
void EggShellSync::ServerProcessPeel(int chunkId, NetworkIdentity* peeler) {
    SERVER_ONLY();
    if (ServerWorldBusy()) return;
    if (!_shell->HasPeelableChunk(chunkId))
        return LogInfo("[Peel:Server] chunk {} not in peelable dict", chunkId);
    // Must come before PeelChunk, which takes the chunk out of the shell: without a piece to
    // spawn, clients wouldn't hear of it.
    if (!_peeledChunkPrefab) return LogWarning("[Peel:Server] _peeledChunkPrefab is null");
    auto [object, outward] = _shell->PeelChunk(chunkId);
    if (!object) return LogInfo("[Peel:Server] PeelChunk({}) returned null", chunkId);

    Vector3 place = object->transform.Position();
    ServerShellPeeled().Raise(place);
    ServerShellPeeledArea().Raise(object->Get<EggShellChunk>()->ApproximateArea());
    PeeledChunk& piece =
        *Instantiate(_peeledChunkPrefab->gameObject, place, object->transform.Rotation()).Get<PeeledChunk>();
    // The piece has to know its chunk before it is spawned, since ClientPeel reads the id from it.
    piece.SetPeelData(chunkId, outward);
    NetworkServer::Spawn(piece.gameObject); // the crew's, so it stays when the peeler leaves
    piece.Init(*object, _shell->PeelOutwardForce());
    // The radius is half the diagonal of the chunk's bounds: extents of 2, 1 and 2 give 3.
    if (ResourcePickupManager* pickups = ResourcePickupManager::Instance())
        pickups->UnsupportPickupsNear(
            place, object->Get<EggShellChunk>()->GetMesh()->GetBounds().Extents().Length());
    DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 1);
    ShiftSummaryManager::ServerReportWork(peeler, WorkCategory::PeelShell, 1);
    Achievements::ServerAddStatBatched(peeler ? peeler->Owner() : nullptr, "SHELLS_PEELED", 1);
}

// The clients' side. The host's own client shares the server's shell, where only hits are still waiting.

void EggShellSync::RpcHitChunk(int chunkId, float threshold) {
    if (IsServer())
        ApplyOwnHits();
    else
        ClientApply({.kind = LiveOp::Hit, .chunkId = chunkId, .amount = threshold});
}

void EggShellSync::RpcPeelProgress(int chunkId, float peelStrength) {
    // The server added this progress before sending it; adding it again on the host would peel the
    // chunk too early.
    if (!IsServer()) ClientApply({.kind = LiveOp::PeelProgress, .chunkId = chunkId, .amount = peelStrength});
}

void EggShellSync::ClientPeel(PeeledChunk& piece) {
    ClientApply({.kind = LiveOp::Peel, .chunkId = piece.ChunkId(), .piece = piece});
}

// Everything that happens to the shell waits in one queue, because a heal changes the ids of the chunks that later hits
// name.
void EggShellSync::ClientApply(LiveOp op) {
    // A full queue turns new operations away. They come one at a time, so the size can't jump past
    // the limit.
    if (_replayBuffer.size() == MostHeld) return;
    _replayBuffer.push_back(std::move(op));
    // If ApplyHeld is already running, its loop picks the new operation up. If the shell isn't
    // ready, the operation stays until the replay drains the queue.
    if (MayApply() && !_applyRoutine.IsRunning()) _applyRoutine = StartRoutine(ApplyHeld());
}

// Not before this is the session's shell, and not during a replay that nobody expected, which applies the queue itself.
bool EggShellSync::MayApply() const {
    return ClientReplayDone() && _shell->IsReplayComplete && !_clientReplayRoutine.IsRunning();
}

Routine EggShellSync::ApplyHeld() {
    FrameBudget budget(HeldBudgetMs);
    while (!_replayBuffer.empty()) { // more can arrive while this runs
        LiveOp op = std::move(_replayBuffer.front());
        _replayBuffer.pop_front();
        if (op.kind == LiveOp::Hit) _shell->NetworkRequestSplit(op.chunkId, op.amount);
        if (op.kind == LiveOp::PeelProgress) _shell->AddPeelProgress(op.chunkId, op.amount);
        if (op.kind == LiveOp::Peel) ApplyPeel(op);
        // Later operations name chunks by the ids they have after the heal, so the loop waits for
        // its end.
        if (op.kind == LiveOp::Heal || op.kind == LiveOp::Soften) co_await ApplyHeal(std::move(op));
        if (!budget.IsUsedUp()) continue;
        co_await NextFrame{};
        budget.Restart();
    }
}

Routine EggShellSync::ApplyHeal(LiveOp op) {
    // Numbers only rise, and a reset leaves them alone on both sides. After heal 3, another 3 is
    // skipped and 4 is applied.
    if (op.healId <= _lastAppliedHealId) {
        LogInfo("[EggShellSync] duplicate heal {}, already applied", op.healId);
        co_return;
    }
    _lastAppliedHealId = op.healId;
    if (op.kind == LiveOp::Soften)
        _shell->SoftenScars();
    else
        co_await _shell->HealAsync(std::move(op.healSpheres), op.maxSplitDepth, std::move(op.protect),
                                   HealBudgetMs);
}

// A piece that is already at rest finds its chunk by itself.
void EggShellSync::ApplyPeel(const LiveOp& op) {
    if (!op.piece) return op.isInLog ? void() : _shell->ParkPeel(op.chunkId);
    // For a peel in the log, the replay has already taken the chunk out of the shell, so it has to
    // come from the replayed ones.
    GameObject* chunk =
        op.isInLog ? _shell->TakeReplayedPeel(op.chunkId) : _shell->PeelChunk(op.chunkId).object;
    if (!chunk)
        LogWarning("[PeeledChunk] chunk {} neither peelable nor replayed peel after shell replay, no visual",
                   op.chunkId);
    else
        op.piece->AttachChunk(*chunk);
}

Routine EggShellSync::ServerHealAt(std::optional<Spheres> healSpheres, int maxSplitDepth) {
    if (!NetworkServer::Require(__PRETTY_FUNCTION__)) co_return;
    if (ServerWorldBusy()) {
        LogWarning("[EggShellSync] shell heal skipped, world busy");
        co_return;
    }
    // Clients were sent these hits before the heal. Left waiting, they would strike the host's
    // shell after it, when their ids may name other chunks.
    ApplyOwnHits();
    // Gathered once and sent along, so that all peers spare the same cells.
    Spheres protect = EggTerrainSync::GatherProtectSpheres();
    Send<&EggShellSync::RpcHeal>(healSpheres, maxSplitDepth, ++_healId, protect);
    // Kept in a handle, so that BroadcastReset can stop a heal that is under way.
    _healRoutine = StartRoutine(
        _shell->HealAsync(std::move(healSpheres), maxSplitDepth, std::move(protect), HealBudgetMs));
    co_await _healRoutine;
}

void EggShellSync::RpcHeal(std::optional<Spheres> spheres, int maxSplitDepth, int healId, Spheres protect) {
    constexpr size_t MostSpheres = 1000; // every cell is checked against all of them
    // Both lists count together: 600 and 400 still pass, 600 and 401 don't. The host has its heal
    // from ServerHealAt and does nothing here.
    if (!IsServer() && protect.size() + (spheres ? spheres->size() : 0) <= MostSpheres)
        ClientApply({.kind = LiveOp::Heal,
                     .healId = healId,
                     .maxSplitDepth = maxSplitDepth,
                     .healSpheres = std::move(spheres),
                     .protect = std::move(protect)});
}

void EggShellSync::ServerSoftenScars() {
    SERVER_ONLY();
    if (ServerWorldBusy()) return LogWarning("[EggShellSync] scar softening skipped, world busy");
    ApplyOwnHits();
    Send<&EggShellSync::RpcSoftenScars>(++_healId);
    _shell->SoftenScars();
}

Routine EggShellSync::ServerSpendNight() {
    if (_healShellOvernight)
        co_await ServerHealOvernight(_shellHealSplitDepth);
    else
        ServerSoftenScars();
}

void EggShellSync::RpcSoftenScars(int healId) {
    if (!IsServer()) ClientApply({.kind = LiveOp::Soften, .healId = healId});
}
