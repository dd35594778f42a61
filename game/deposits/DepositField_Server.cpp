// The deposits' objects. All peers see them; the server creates and releases them.
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/DepositField.h"
#include "game/deposits/FreedDeposit.h"
#include "game/save/SaveManager.h"

// Does nothing except on the server. Position and rotation are turned from the terrain's space
// into the world's, and scale and data are set before the object is spawned on the network.
void DepositField::ServerSpawn(Deposit& deposit) {
    if (!NetworkServer::IsActive()) return;
    const TerrainDepositType& type = KindOf(deposit);
    if (!type.freedDepositPrefab)
        return LogWarning("[{}] no FreedDeposit prefab for deposit {}", _logName, deposit.id);
    const GameObject& original = type.freedDepositPrefab->gameObject;
    Transform& host = _host.HostTransform();
    GameObject& object = Instantiate(original, host.ToWorldPoint(deposit.localPosition),
                                     host.Rotation() * RotationOf(deposit.id));
    object.transform.SetLocalScale(original.transform.LocalScale() * deposit.scale);
    deposit.object = object.Get<FreedDeposit>();
    deposit.object->SetData(deposit.id, host.ToWorldDirection(_host.OutwardAt(deposit.localPosition)),
                            type.UnitsAt(deposit.scale), type.resourceType);
    NetworkServer::Spawn(object);
}

void DepositField::ServerDespawn(Deposit& deposit) {
    deposit.grabbable = false;
    // The reference is cleared first, so the deposit doesn't keep pointing to a destroyed object
    // and a second call does nothing.
    if (auto object = std::exchange(deposit.object, {})) Destroy(object->gameObject);
}

// The object is told only when the value changes, but the flag is kept even while there is no
// object.
void DepositField::ServerSetGrabbable(Deposit& deposit, bool grabbable) {
    if (std::exchange(deposit.grabbable, grabbable) != grabbable && deposit.object)
        deposit.object->ServerSetGrabbable(grabbable);
}

void DepositField::ServerOpenHole(const Deposit& deposit) {
    if (_settings.freedDigStrength > 0) _host.ServerCarve(deposit.carve, _settings.freedDigStrength);
}

// The hole is opened before the object moves.
void DepositField::ServerRelease(Deposit& deposit, bool byForce) {
    const TerrainDepositType& type = KindOf(deposit);
    if (byForce || type.mineOnFree) ServerOpenHole(deposit);
    // From here on the deposit no longer refers to the object, so a later ServerDespawn leaves it
    // alone.
    if (auto object = std::exchange(deposit.object, {})) {
        if (type.physicsOnFree)
            object->Activate(_settings.freedForce);
        else
            object->ActivateStatic();
    }
    // Releases while a save loads or edits are replayed don't count as new finds.
    if (!SaveManager::LoadInProgress() && !_host.IsReplaying())
        DailyTaskManager::ServerReportResource(WorkOrderVerb::FindDeposits, type.resourceType, 1);
}

// With 4 per frame, 10 pockets take three frames: 4, 4 and 2. The conditions are checked again in
// each round, as they can change during a wait, and so can the list, which is why it is indexed.
Routine DepositField::ServerCarvePockets() {
    int carved = 0;
    for (size_t i = 0; i < _deposits.size(); ++i) {
        if (!NetworkServer::IsActive() || SaveManager::LoadInProgress() || _settings.placeDigStrength <= 0)
            co_return;
        if (!_deposits[i].hasPocket) continue;
        _host.ServerCarve(_deposits[i].carve, _settings.placeDigStrength);
        if (++carved % std::max(_settings.placeMinesPerFrame, 1) == 0) co_await NextFrame{};
    }
}
