/*
 * The server looks for pockets where an eye fits and can be seen, and sends the chosen sockets to
 * the peers, which create their own eyes from the message. An eye is known by its index in
 * _sockets, which is also its index in each peer's _local: strikes arrive with it, and close and
 * healed messages go out with it, so neither list may be reordered during a run. The event asks to
 * end when its lifetime is over or the last eye has been struck. Sockets still open then are
 * healed in turn, while their eyes wait with closed lids.
 */
#include "game/creatures/eyes/EyeballEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/MovingPoses.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/agitation/AgitationManager.h"
#include "game/creatures/CountByHeat.h"
#include "game/creatures/eyes/Eyeball.h"
#include "game/events/heat/CreatureVoice.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

#include <set>

COMPONENT_CLASS(EyeballEvent) {
    FIELDS(eyeballPrefab, terrain, recesses, countRange, pocketFill, emergeDelayRange, scanWaitTimeout,
           terrainSync, socketHealAmount, healRadiusScale, socketCoolFraction, healDelay, lifetimeSeconds,
           voice);
}

void EyeballEvent::Awake() {
    Super::Awake();
    if (!eyeballPrefab) LogError("EyeballEvent: 'eyeballPrefab' is not assigned.");
    if (!terrain) LogError("EyeballEvent: 'terrain' is not assigned.");
    if (eyeballPrefab && eyeballPrefab->PrefabRadius() <= 0)
        LogError("EyeballEvent: eyeball prefab radius unknown, no 'bounds' collider.");
    recesses.Bind(*this, terrain.Get());
}

// Even before the event runs, as it needs pockets to start
void EyeballEvent::Update() {
    if (NetworkServer::IsActive()) recesses.Tick();
}

// A kind and a number, the same start as the messages that list eyes, because OnEventMessage reads
// both before it looks at the kind.
void EyeballEvent::Tell(Msg message, size_t index) {
    ServerBroadcast([=](WireWriter& writer) {
        writer.Byte(uint8_t(message));
        writer.Fixed32(uint32_t(index));
    });
}

// Opening

void EyeballEvent::OnServerBegin() {
    if (!eyeballPrefab) return LogError("EyeballEvent began with no 'eyeballPrefab'.");
    _opening = StartRoutine(OpenWhenScanned());
    // The lifetime counts from here and not from the first eye, so an event that never finds a
    // pocket asks to end as well.
    _living = StartRoutine(LiveOut());
}

Routine EyeballEvent::LiveOut() {
    co_await Seconds{double(lifetimeSeconds)};
    ServerRequestEnd();
}

// Digging in the meantime can remove a pocket, and create another.
Routine EyeballEvent::OpenWhenScanned() {
    constexpr double Again = 1;
    // Goes on until eyes have opened or OnServerEnd stops it. The warning comes once, or a
    // fruitless search would repeat it about every second.
    for (bool isFirst = true;; isFirst = false) {
        co_await recesses.Refresh(scanWaitTimeout);
        OpenEyes();
        if (!_sockets.empty()) co_return;
        if (isFirst)
            LogWarning("[EyeballEvent] {}, no eyes opened",
                       recesses.HasAnswer()
                           ? "scan found no pockets passing the query"
                           : "scan unavailable (terrain not initialized or no virgin baseline)");
        co_await Seconds{Again};
    }
}

// Configure multiplies the template's own scale by this: a template radius of 0.5 and a socket of
// 0.4 give 0.8. If the template's radius is unknown, the eye keeps the template's size.
float EyeballEvent::ScaleOf(const Socket& socket) const {
    float usual = eyeballPrefab->PrefabRadius();
    return usual > 0 ? socket.radius / usual : 1;
}

static void WriteVectors(WireWriter& writer, std::initializer_list<Vector3> vectors) {
    for (Vector3 vector : vectors) TypeOf<Vector3>().Write(writer, &vector);
}

static bool IsInShell(Vector3 centre, float radius) {
    std::array<Collider*, 64> found;
    size_t count = Physics::OverlapSphere(centre, radius, found, ~0u, Physics::Triggers::Ignore);
    return std::ranges::any_of(std::span(found).first(count), [](const Collider* each) {
        return each->gameObject.GetInParents<EggShellChunk>();
    });
}

// Points spread over the holes in the shell
static std::vector<Vector3> Holes() {
    // Keeps the first point in each grid cell of this size. Along one axis, 0.5 and 0.7 both round
    // to cell 2, so the second is dropped. Points on either side of a cell border can still be
    // closer together than this.
    constexpr float Apart = 0.3f;
    std::vector<Vector3> holes;
    std::set<std::array<int, 3>> taken;
    if (const auto* shell = GameObject::Find<EggShellManager>())
        for (Vector3 way : shell->HoleDirections()) {
            Vector3 place = shell->Egg()->transform.ToWorldPoint(shell->Egg()->GetOuterPoint(way));
            Vector3 cell = place / Apart;
            if (taken.insert({RoundToInt(cell.x), RoundToInt(cell.y), RoundToInt(cell.z)}).second)
                holes.push_back(place);
        }
    return holes;
}

// By somebody in front of a hole, on the floor or a scaffold
bool EyeballEvent::CanBeSeen(const Socket& socket, Vector3 hole) const {
    // Imagines a head 2 beyond the hole, on the line from the eye through it. The steepness is the
    // vertical part of the unit direction, so 0.8 rules out lines more than about 53 degrees above
    // or below the horizontal.
    constexpr float Deepest = 3, Steepest = 0.8f, Step = 2;
    Vector3 way = hole - socket.centre;
    return way.Length() < Deepest && Abs(way.Normalized().y) < Steepest &&
           eyeballPrefab->IsSeen(socket.centre, socket.radius, socket.outward,
                                 hole + way.Normalized() * Step);
}

// The pockets ignore the shell. A small hole in it often has a wide pocket behind it; the eye is smaller then.
std::optional<EyeballEvent::Socket> EyeballEvent::FitEye(const EggRecessSpot& pocket,
                                                         const std::vector<Vector3>& heads,
                                                         const std::vector<Vector3>& holes) const {
    constexpr float Core = 0.85f; // of an eye, which can touch the shell's edge
    constexpr float Smallest = 0.3f, Smaller = 0.7f;
    // Tries the largest eye first. From a radius of 1 it goes on to 0.7, 0.49 and 0.343, and gives
    // up at 0.24. Fit and visibility are tested anew at every size.
    for (float radius = pocket.fitRadius * pocketFill; radius >= Smallest; radius *= Smaller) {
        // The centre moves with the radius, so that the back of the eye stays at the pocket's
        // position whatever its size.
        Socket socket{pocket.position + pocket.outward * radius, pocket.outward, radius};
        if (IsInShell(socket.centre, radius * Core)) continue;
        for (Vector3 head : heads) {
            socket.distance = Min(socket.distance, Distance(head, socket.centre));
            socket.isSeen |= eyeballPrefab->IsSeen(socket.centre, radius, socket.outward, head);
        }
        auto canBeSeen = [&](Vector3 hole) { return CanBeSeen(socket, hole); };
        // Being visible through a hole is enough to be accepted, but isSeen stays false, and
        // PickSockets ranks such a socket behind those that somebody sees now.
        if (socket.isSeen || std::ranges::any_of(holes, canBeSeen)) return socket;
    }
    return {};
}

std::vector<EyeballEvent::Socket> EyeballEvent::FindSockets(size_t most) const {
    std::vector<Vector3> heads, holes = Holes();
    for (const Player* player : GameManager::GetAllPlayerCharacters())
        if (!player->IsAsleep()) heads.push_back(eyeballPrefab->HeadOf(*player));
    std::vector<Socket> found;
    // Asks for as many spots as there are, so that every pocket gets its chance and the limit
    // below cuts off a random rest. Sleeping players don't count as viewers.
    for (const EggRecessSpot& pocket : recesses.PickRandom(int(recesses.Spots().size()))) {
        if (found.size() == most) break;
        if (auto socket = FitEye(pocket, heads, holes)) found.push_back(*socket);
    }
    return found;
}

// As many as requested, without overlaps: first where somebody sees them, then near players. Nobody has the time to
// search the whole egg.
void EyeballEvent::PickSockets() {
    // Cleared before the search, because OpenWhenScanned takes an empty list as a sign to try
    // again.
    _sockets.clear();
    std::vector<Socket> possible = FindSockets();
    if (possible.empty()) return;
    constexpr float Around = 5;
    // If the nearest candidate is 4 from a player, unseen ones farther than 9 are dropped. Those
    // in view stay at any distance.
    float farthest = std::ranges::min_element(possible, {}, &Socket::distance)->distance + Around;
    std::erase_if(possible,
                  [&](const Socket& socket) { return !socket.isSeen && socket.distance > farthest; });
    // Stable, so the random order from FindSockets survives within both groups and the same
    // pockets don't win every time.
    std::ranges::stable_partition(possible, &Socket::isSeen);

    size_t wanted = size_t(CountByHeat(countRange));
    for (const Socket& socket : possible) {
        // Two eyes of radius 0.5 and 0.4 need 0.9 between their centres. Whichever comes first in
        // the list keeps its place, so fewer eyes than wanted may open.
        bool isFree = std::ranges::none_of(_sockets, [&](const Socket& other) {
            return Distance(socket.centre, other.centre) < socket.radius + other.radius;
        });
        if (isFree && _sockets.size() < wanted) _sockets.push_back(socket);
    }
}

void EyeballEvent::OpenEyes() {
    PickSockets();
    if (_sockets.empty()) return;
    // Counted only when eyes do open. Until then the peers still hold the eyes of the last run,
    // and healed messages for those must still go out.
    ++_run;
    if (voice) voice->ServerReact();
    ServerBroadcast([this](WireWriter& writer) {
        writer.Byte(uint8_t(Msg::Open));
        writer.Fixed32(uint32_t(_sockets.size()));
        // ReadEye reads these fields in the same order. The delay is part of this message only; a
        // replayed eye starts without one.
        for (const Socket& socket : _sockets) {
            WriteVectors(writer, {socket.centre, socket.outward});
            writer.Float(ScaleOf(socket));
            writer.Float(Dice().Float(emergeDelayRange.x, emergeDelayRange.y));
        }
    });
}

void EyeballEvent::ServerReplayTo(Connection& client) {
    if (_sockets.empty()) return;
    ServerSendTo(client, [this](WireWriter& writer) {
        writer.Byte(uint8_t(Msg::Replay));
        writer.Fixed32(uint32_t(_sockets.size()));
        for (const Socket& socket : _sockets) {
            // Closed sockets are sent too, to keep the numbering. If the second of three eyes is
            // gone, the newcomer stores an eye, a null and an eye.
            writer.Bool(!socket.isClosed);
            WriteVectors(writer, {socket.centre, socket.outward});
            writer.Float(ScaleOf(socket));
        }
    });
}

// Somebody has struck an eye.
void EyeballEvent::OnClientMessage(Connection&, WireReader& reader) {
    if (Msg(reader.Byte()) != Msg::Struck) return;
    size_t index = reader.Fixed32();
    // The first strike on an eye counts. If two players hit it at nearly the same time, the second
    // message ends here and nothing is sent twice.
    if (index >= _sockets.size() || std::exchange(_sockets[index].isClosed, true)) return;
    Tell(Msg::Close, index);
    if (std::all_of(_sockets.begin(), _sockets.end(), [](const Socket& socket) { return socket.isClosed; }))
        ServerRequestEnd();
}

// Healing

void EyeballEvent::OnServerEnd() {
    // Stopped first, or the search could still open eyes after the event has ended.
    _opening.Stop();
    _living.Stop();
    // Index and run are stored with a copy of the socket, since the list is cleared right after.
    // Sockets of struck eyes are left as they are.
    for (size_t i = 0; i < _sockets.size(); ++i)
        if (!_sockets[i].isClosed) _toHeal.push_back({_sockets[i], i, _run});
    _sockets.clear();
    // A healer still busy with an earlier run takes up the new entries by itself, because it works
    // until the queue is empty. A second one would heal alongside it.
    if (!_toHeal.empty() && !_healer.IsRunning()) _healer = StartRoutine(HealSockets());
}

// One after the other
Routine EyeballEvent::HealSockets() {
    if (healDelay > 0) co_await Seconds{double(healDelay)};
    while (!_toHeal.empty()) {
        Healing next = _toHeal.front();
        _toHeal.pop_front();
        co_await HealSocket(next);
    }
}

// Takes its argument by value: the routine is suspended while the terrain heals, and the reference
// below needs an object that lives as long as the routine does.
Routine EyeballEvent::HealSocket(Healing healing) {
    const Socket& socket = healing.socket;
    // Without a terrainSync nothing is healed, but the eyes are still told, so they don't have to
    // sit out their timeout.
    if (terrainSync) {
        float radius = socket.radius * healRadiusScale;
        co_await terrainSync->ServerHealAt(socket.centre, radius, socketHealAmount, false, false, 0, 0);
        if (AgitationManager* agitation = AgitationManager::Instance(); agitation && socketCoolFraction > 0)
            agitation->ServerCoolAt(socket.centre, radius, socketCoolFraction);
    }
    if (healing.run == _run) Tell(Msg::Healed, healing.index); // otherwise another eye has that number now
}

// The eyes that players see

void EyeballEvent::OnEventMessage(WireReader& reader) {
    if (!eyeballPrefab) return;
    auto message = Msg(reader.Byte());
    uint32_t number = reader.Fixed32(); // of an eye, or how many there are
    if (message == Msg::Open || message == Msg::Replay) {
        // Limits what a message can make this peer create. The server's choice must stay within it
        // too, or the whole message is refused.
        constexpr uint32_t MostEyes = 64;
        if (number > MostEyes) throw WireError("more eyes than there is room for");
        for (const Ref<Eyeball>& eye :
             _local) // their sockets have long healed, or are about to be sent again
            if (eye) Destroy(eye->gameObject);
        _local.clear();
        for (uint32_t i = 0; i < number; ++i) _local.push_back(ReadEye(reader, i, message == Msg::Replay));
    } else if (Eyeball* eye = number < _local.size() ? _local[number].Get() : nullptr) {
        // An index beyond the list or a null entry never gets here. An eye that is already
        // retreating ignores the call.
        if (message == Msg::Close) eye->DriveOff();
        if (message == Msg::Healed) eye->OnSocketHealed();
    }
}

// Null for an eye that was driven off before this peer joined
Eyeball* EyeballEvent::ReadEye(WireReader& reader, uint32_t index, bool isReplay) {
    bool isOpen = !isReplay || reader.Bool();
    Vector3 centre, outward;
    for (Vector3* vector : {&centre, &outward}) TypeOf<Vector3>().Read(reader, vector);
    float scale = reader.Float(), delay = isReplay ? 0 : reader.Float();
    // Returns only after all the fields are read, even for a closed eye, because the next eye's
    // data follows directly.
    if (!isOpen) return nullptr;
    if (!IsInWorld(centre)) throw WireError("an eye is outside the world");
    // Created at its centre because Configure takes the current position as the rest point.
    // Configure must come before Emerge, which moves between the poses it computes.
    auto* eye = Instantiate(eyeballPrefab->gameObject, centre, {}).Get<Eyeball>();
    // Called for a strike on this peer's own eye, not for a close message, so the server's word
    // isn't sent back to it.
    eye->Configure(outward, scale, [this, index] {
        ClientSend([index](WireWriter& writer) {
            writer.Byte(uint8_t(Msg::Struck));
            writer.Fixed32(index);
        });
    });
    eye->Emerge(delay);
    return eye;
}

// They still wait for their sockets to heal.
void EyeballEvent::OnEventStopped() {
    // The list is kept, as the healed messages still have to find these eyes by number. It is
    // emptied when the next set arrives.
    for (const Ref<Eyeball>& eye : _local)
        if (eye) eye->RetractAndDestroy();
}
