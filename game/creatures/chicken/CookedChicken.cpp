#include "game/creatures/chicken/CookedChicken.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Renderer.h"
#include "game/facility/QuartersRoom.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(CookedChicken) {
    FIELDS(model, packLinger);
    RPC(RpcBeginPack);
    RPC(RpcHide);
}

void CookedChicken::Awake() {
    Super::Awake();
    if (!itemRigidbody) LogError("CookedChicken '{}': Rigidbody reference not assigned.", gameObject.name);
    if (!model) LogError("CookedChicken '{}': model reference not assigned.", gameObject.name);
}

const Transform* CookedChicken::Model() const { return model ? &model->transform : nullptr; }

void CookedChicken::OnServerStart() {
    Super::OnServerStart();
    if (itemRigidbody) itemRigidbody->SetKinematic(true);
}

void CookedChicken::OnPickUp() {
    if (holder->GetPlayer() == Player::Local()) Tips::Explain("Tip_PackSpecimen");
}

void CookedChicken::Update() {
    if (!IsServer() || !IsFree()) return;
    if (std::optional<Vector3> wayOut = QuartersRoom::WayOutOfDeserted(transform.Position()))
        ServerRecoverTo(*wayOut, transform.Rotation());
}

void CookedChicken::ServerBeginPack(float flightDuration, float endScale) {
    SERVER_ONLY();
    if (std::exchange(_packing, true)) return;
    PickupLocked = true;
    ServerGiveToHost();
    SuspendInterpolation();
    EnableNetworkTransform(transform.Position(), transform.Rotation());
    Send<&CookedChicken::RpcBeginPack>(transform.Position(), transform.Rotation(), flightDuration, endScale);
}

void CookedChicken::RpcBeginPack(Vector3 position, Quaternion rotation, float flightDuration,
                                 float endScale) {
    Tips::Withdraw("Tip_PackSpecimen");
    if (!IsServer()) EnableNetworkTransform(position, rotation);
    if (itemRigidbody) itemRigidbody->SetKinematic(true);
    for (Collider* collider : gameObject.GetAllInChildren<Collider>(true)) collider->SetEnabled(false);
    if (!_shrinking.IsRunning()) _shrinking = StartRoutine(Shrink(flightDuration, endScale));
}

Routine CookedChicken::Shrink(float flightDuration, float endScale) {
    co_await Seconds{flightDuration / 2};
    Vector3 whole = transform.LocalScale();
    float duration = Max(flightDuration / 2, 1e-4f);
    for (float t = 0; t < duration; t += Time::Delta()) {
        transform.SetLocalScale(whole * Lerp(1, endScale, t / duration));
        co_await NextFrame{};
    }
    transform.SetLocalScale(whole * endScale);
}

void CookedChicken::ServerFinishPack() {
    SERVER_ONLY();
    if (std::exchange(_packed, true)) return;
    Send<&CookedChicken::RpcHide>();
    StartRoutine(Vanish());
}

Routine CookedChicken::Vanish() {
    co_await Seconds{packLinger};
    Destroy(gameObject);
}

void CookedChicken::RpcHide() {
    for (Renderer* renderer : gameObject.GetAllInChildren<Renderer>(true)) renderer->SetEnabled(false);
    for (Collider* collider : gameObject.GetAllInChildren<Collider>(true)) collider->SetEnabled(false);
}
