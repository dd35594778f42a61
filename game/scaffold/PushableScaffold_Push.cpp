#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/scaffold/PushableScaffold.h"

// The nearest thing ahead that isn't part of the tower. Thin things such as poles are found too.
PushableScaffold::Way PushableScaffold::ServerProbe(bool forwards, PushableScaffold*& tower) const {
    const Ref<GameObject>& probe = forwards ? frontProbe : backProbe;
    if (!probe) return Way::Free;
    auto isOther = [&](const RaycastHit& hit) { return !hit.collider->transform.IsUnder(transform); };
    RaycastHit hit;
    if (!Physics::SphereCast(probe->transform.Position(), probeRadius, probe->transform.Forward(), hit,
                             probeDistance, Layers::All, Physics::Triggers::Ignore, isOther,
                             Physics::StartTouches::Report))
        return Way::Free;
    const GameObject& object = hit.collider->gameObject;
    if (auto* other = object.GetInParents<PushableScaffold>()) {
        tower = other;
        return other->IsReady() ? Way::Tower : Way::Blocked;
    }
    return _blockerMask >> object.Layer() & 1 ? Way::Blocked : Way::Free;
}

// Towers that touch are pushed together, and share the push.
void PushableScaffold::ServerPush(float degrees) {
    std::vector<PushableScaffold*> chain{this};
    for (size_t i = 0; i < chain.size(); ++i) {
        PushableScaffold* next = nullptr;
        Way way = chain[i]->ServerProbe(degrees > 0, next);
        if (way == Way::Blocked) return;
        if (way == Way::Tower && std::ranges::find(chain, next) == chain.end()) chain.push_back(next);
    }
    for (PushableScaffold* tower : chain)
        tower->syncedAngle = Repeat(tower->syncedAngle + degrees / float(chain.size()), 360);
}
