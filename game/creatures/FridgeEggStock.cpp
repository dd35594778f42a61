#include "game/creatures/FridgeEggStock.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/creatures/Egg.h"
#include "game/daycycle/BreakManager.h"

#include <algorithm>

COMPONENT_CLASS(FridgeEggStock) { PRIVATE_FIELDS(eggPrefab, spawnPoints, minEggs, maxEggs); }

void FridgeEggStock::Awake() {
    size_t points = SpawnPoints().size(), stockers = GameObject::FindAll<FridgeEggStock>(true).size();
    const std::string& name = gameObject.name;
    if (!_eggPrefab) LogError("[FridgeEggStock] '{}' has no Egg Prefab", name);
    if (points == 0) LogError("[FridgeEggStock] '{}' has no usable Spawn Points", name);
    if (int(points) < _maxEggs)
        LogError("[FridgeEggStock] '{}' has {} spawn point(s) but Max Eggs is {}", name, points, _maxEggs);
    if (_minEggs < 1 || _minEggs > _maxEggs)
        LogError("[FridgeEggStock] '{}' has Min Eggs {} and Max Eggs {}", name, _minEggs, _maxEggs);
    if (stockers > 1) LogError("[FridgeEggStock] {} stockers in the scene, expected 1", stockers);
}

void FridgeEggStock::OnEnable() {
    BreakManager::ServerOnNightfall().Add(this, [this] { ServerRestock(); });
    BreakManager::ServerOnFirstShift().Add(this, [this] { ServerRestock(); });
}

void FridgeEggStock::OnDisable() {
    BreakManager::ServerOnNightfall().Remove(this);
    BreakManager::ServerOnFirstShift().Remove(this);
}

std::vector<GameObject*> FridgeEggStock::SpawnPoints() const {
    std::vector<GameObject*> points;
    for (const auto& point : _spawnPoints)
        if (point) points.push_back(point.Get());
    return points;
}

void FridgeEggStock::ServerClearEggs() {
    SERVER_ONLY();
    for (Egg* egg : GameObject::FindAll<Egg>(true)) {
        egg->ServerTakeFromHolder();
        Destroy(egg->gameObject);
    }
}

void FridgeEggStock::ServerRestock() {
    SERVER_ONLY();
    ServerClearEggs();
    if (!_eggPrefab) return;
    Random& random = Dice();
    std::vector<GameObject*> points = SpawnPoints();
    Shuffle(points, random);
    int fewest = std::max(_minEggs, 1), most = std::max(_maxEggs, fewest);
    points.resize(std::min(points.size(), size_t(random.Int(fewest, most + 1))));
    for (GameObject* point : points)
        NetworkServer::Spawn(
            Instantiate(_eggPrefab->gameObject, point->transform.Position(), point->transform.Rotation()));
}
