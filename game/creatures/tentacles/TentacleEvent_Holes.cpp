#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/creatures/tentacles/Tentacle.h"
#include "game/creatures/tentacles/TentacleEvent.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/terrain/EggTerrain.h"

bool TentacleEvent::ServerCanRun() const {
    return tentaclePrefab && terrain && std::ranges::any_of(recesses.Spots(), [this](const auto& pocket) {
               return !IsTooCentral(pocket) && HasClearShot(pocket);
           });
}

void TentacleEvent::FindUsablePockets() {
    _tooCentral = _noClearShot = 0;
    _usable.clear();
    if (!terrain) return;
    for (const EggRecessSpot& pocket : recesses.Spots()) {
        if (IsTooCentral(pocket))
            ++_tooCentral;
        else if (!HasClearShot(pocket))
            ++_noClearShot;
        else
            _usable.push_back(pocket);
    }
}

bool TentacleEvent::IsTooCentral(const EggRecessSpot& pocket) const {
    Vector3 size = terrain->transform.ToWorldVector(terrain->BoundsSize());
    float halfSize = Max(Abs(size.x), Max(Abs(size.y), Abs(size.z))) / 2;
    return Distance(pocket.position, terrain->transform.Position()) < minShellFraction * halfSize;
}

bool TentacleEvent::HasClearShot(const EggRecessSpot& pocket) const {
    return clearShotDistance <= 0 ||
           !Physics::Raycast(pocket.position, EruptionDirection(pocket), clearShotDistance,
                             Layers::Mask(clearShotMask), Physics::Triggers::Ignore);
}

Vector3 TentacleEvent::EruptionDirection(const EggRecessSpot& pocket) const {
    Vector3 away = pocket.position - terrain->transform.Position();
    if (away.SqrLength() <= 1e-6f) return pocket.outward;
    return Slerp(away.Normalized(), pocket.outward, alignToPocketNormal).Normalized();
}

// Thins them out, starting with the farthest from all players.
void TentacleEvent::KeepNearPlayers(Pockets& pockets, int wanted) const {
    std::vector<Vector3> players;
    for (const Player* player : GameManager::GetAllPlayerCharacters())
        if (!player->IsAsleep()) players.push_back(player->WorldPosition());
    int count = int(pockets.size());
    if (playerProximityBias <= 0 || wanted >= count || players.empty()) return;
    auto toPlayer = [&](const EggRecessSpot& pocket) {
        float nearest = 1e9f;
        for (Vector3 player : players) nearest = Min(nearest, Distance(player, pocket.position));
        return nearest;
    };
    std::stable_sort(pockets.begin(), pockets.end(), [&](const EggRecessSpot& a, const EggRecessSpot& b) {
        return toPlayer(a) < toPlayer(b);
    });
    int kept = RoundToInt(float(count) + float(wanted - count) * Clamp01(playerProximityBias));
    pockets.resize(size_t(Clamp(kept, wanted, count)));
}

// Thick enough to fill the pocket, with its root out of sight
void TentacleEvent::Place(Arm& arm, const EggRecessSpot& pocket) const {
    float root = tentaclePrefab->BaseRadius();
    arm.outward = EruptionDirection(pocket);
    arm.scale = ScaleWithin(pocket.fitRadius * pocketFill / Max(root, 0.001f));
    arm.anchor = pocket.position - arm.outward * (burialRadii * root * arm.scale);
}

float TentacleEvent::ScaleWithin(float scale) const {
    return Clamp(scale, Min(scaleClamp.x, scaleClamp.y), Max(scaleClamp.x, scaleClamp.y));
}

// Moving

// Well away from where it is and from the others; if there are none, nearer ones
TentacleEvent::Pockets TentacleEvent::FreePockets(size_t index) const {
    float apart = Max(minArmSeparation, occupiedRadius);
    for (auto [fromItself, fromOthers] :
         {std::pair(apart, apart), {apart, occupiedRadius}, {0.5f, occupiedRadius}}) {
        Pockets free = _usable;
        for (size_t i = 0; i < _arms.size(); ++i)
            std::erase_if(free,
                          [&, apart = i == index ? fromItself : fromOthers](const EggRecessSpot& pocket) {
                              return Distance(pocket.position, _arms[i].anchor) < apart;
                          });
        if (!free.empty()) return free;
    }
    return {};
}

bool TentacleEvent::MoveArm(size_t index, bool towardPlayers, bool underground) {
    Pockets free = FreePockets(index);
    if (free.empty()) {
        if (!std::exchange(_warnedNoRelocation, true))
            LogWarning(
                "[TentacleEvent] arms can't relocate: {} pocket(s) cached but every one of them is either "
                "where this arm already is or inside another arm",
                _usable.size());
        return false;
    }
    if (towardPlayers) KeepNearPlayers(free, 1);
    Random& random = Dice();
    Arm& arm = _arms[index];
    Place(arm, free[size_t(random.Int(0, int(free.size())))]);
    arm.roll = random.Float(0, 360);
    TellOf(Msg::Aim, index, 0);
    ServerBroadcast([&](WireWriter& writer) {
        writer.Byte(uint8_t(Msg::Relocate));
        writer.Fixed32(uint32_t(index));
        for (Vector3 vector : {arm.anchor, arm.outward}) TypeOf<Vector3>().Write(writer, &vector);
        writer.Float(arm.scale);
        writer.Float(arm.roll);
        writer.Bool(underground);
    });
    return true;
}

Routine TentacleEvent::Relocate(size_t index, bool towardPlayers) {
    if (MoveArm(index, towardPlayers, false))
        co_await Seconds{double(tentaclePrefab->retractDuration + tentaclePrefab->emergeDuration)};
    _arms[index].movesAt = MomentIn(relocateIntervalRange);
}

double TentacleEvent::MomentIn(Vector2 seconds) {
    return Time::Now() + double(Dice().Float(seconds.x, seconds.y));
}
