#include "game/items/HeldItem.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/items/PlayerItemHolder.h"

COMPONENT_CLASS(HeldItem) { FIELDS(scrapValue, shredColors); }

void HeldItem::Awake() {
    NOT_BUILT("items in hands: they only lie about");
    itemRigidbody = gameObject.Get<Rigidbody>();
    _authoredInterpolation = itemRigidbody && itemRigidbody->interpolate;
}

void HeldItem::SuspendInterpolation() {
    if (itemRigidbody) itemRigidbody->interpolate = false;
}

void HeldItem::RestoreInterpolation() {
    if (itemRigidbody) itemRigidbody->interpolate = _authoredInterpolation;
}

void HeldItem::ServerGiveToHost() {
    SERVER_ONLY();
    NetworkServer::SetOwner(gameObject, NetworkServer::OwnClient());
}

bool HeldItem::ServerReclaimNow() {
    SERVER_ONLY(false);
    if (holder) return false;
    if (Owner() && !Owner()->IsLocal()) ServerGiveToHost();
    return true;
}

void HeldItem::ServerEnsureNetworkTransform() {
    SERVER_ONLY();
    if (auto* mover = gameObject.Get<NetworkTransform>()) mover->SetEnabled(true);
}
