#include "game/facility/KillBox.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"

COMPONENT_CLASS(KillBox) { FIELDS(itemRespawnPoint, recoverCooldown, logRecoveries); }

static constexpr size_t MostKept = 64; // recoveries remembered before old ones are forgotten

void KillBox::Awake() {
    if (*s_instance)
        LogError("[KillBox] more than one KillBox ('{}' and '{}')", (*s_instance)->gameObject.name,
                 gameObject.name);
    *s_instance = this;
    if (!itemRespawnPoint) LogError("[KillBox] 'itemRespawnPoint' is not assigned");
    if (auto* collider = gameObject.Get<Collider>(); collider && !collider->IsTrigger())
        LogError("[KillBox] collider is not a trigger");
}

void KillBox::OnDestroy() {
    if (*s_instance == this) *s_instance = nullptr;
}

bool KillBox::TryGetItemRespawn(Vector3& position, Quaternion& rotation) const {
    position = itemRespawnPoint ? itemRespawnPoint->transform.Position() : Vector3();
    rotation = itemRespawnPoint ? itemRespawnPoint->transform.Rotation() : Quaternion();
    return bool(itemRespawnPoint);
}

void KillBox::OnTriggerEnter(Collider& other) {
    if (!NetworkServer::IsActive()) return;
    if (auto* player = other.gameObject.GetInParents<Player>())
        RecoverPlayer(*player);
    else if (auto* cart = other.gameObject.GetInParents<GolfCart>())
        RecoverCart(*cart);
    else if (auto* item = other.gameObject.GetInParents<HeldItem>())
        RecoverItem(*item);
}

// An object can touch the box again while it is being moved out.
bool KillBox::Claim(const GameObject& object) {
    double now = Time::Now();
    const double* last = _lastRecovered.Find(object.InstanceId());
    if (last && now - *last < double(recoverCooldown)) return false;
    _lastRecovered[object.InstanceId()] = now;
    if (_lastRecovered.Size() > MostKept)
        for (auto& [id, time] : _lastRecovered)
            if (now - time > 4 * double(recoverCooldown)) _lastRecovered.Erase(id);
    return true;
}

void KillBox::RecoverPlayer(Player& player) {
    if (!Claim(player.gameObject) || !GameManager::Instance()) return;
    int index = player.playerController ? player.playerController->index.Get() : 0;
    auto [position, rotation] = GameManager::Instance()->GetSpawnPoint(index);
    Vector3 from = player.WorldPosition();
    player.ServerRecoverTo(position, rotation);
    if (logRecoveries)
        LogInfo("[KillBox] Recovered player {} to spawn, fell in at ({:.2f}, {:.2f}, {:.2f})", index, from.x,
                from.y, from.z);
}

void KillBox::RecoverCart(GolfCart& cart) {
    if (!Claim(cart.gameObject)) return;
    Vector3 from = cart.transform.Position();
    std::vector<Player*> riders;
    cart.ServerCollectRiders(riders);
    cart.ServerReturnHome("it fell out of the world");
    for (Player* rider : riders) RecoverPlayer(*rider);
    LogWarning("[KillBox] cart fell out of the world, sent home\n  '{}' with {} rider(s), fell in at "
               "({:.2f}, {:.2f}, {:.2f})",
               cart.CartId(), riders.size(), from.x, from.y, from.z);
}

bool KillBox::RecoverItem(HeldItem& item) {
    if (!itemRespawnPoint || item.holder || !Claim(item.gameObject)) return false;
    Vector3 from = item.transform.Position(), to;
    Quaternion rotation;
    TryGetItemRespawn(to, rotation);
    auto* body = item.gameObject.Get<Rigidbody>();
    std::string speed =
        body && !body->IsKinematic() ? fmt::format("{:.1f} m/s", body->Velocity().Length()) : "kinematic";
    item.ServerRecoverTo(to, rotation);
    if (logRecoveries)
        LogInfo("[KillBox] Recovered item '{}' to respawn point, fell in at ({:.2f}, {:.2f}, {:.2f}), {}; {}",
                item.gameObject.name, from.x, from.y, from.z, speed, item.DescribeLastDrop());
    return true;
}
