// An item attached to something else, such as a piece of chicken on the whole one: nobody can take it, and it
// is only visible while the other one is. The server releases it once.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"

class HeldItem;
class Renderer;

class HeldItemRider : public NetworkComponent {
    COMPONENT(HeldItemRider, NetworkComponent);

public:
    void Release(); // on the server

protected:
    void Awake() override;
    void OnServerStart() override;
    void LateUpdate() override;

private:
    void OnReleasedChanged();
    void Show(bool shown) const;

    // Set in the scene.
    Ref<HeldItem> item;
    Ref<GameObject> followTarget;
    bool lockPickupWhileRiding = true, matchTargetVisibility = true;

    Sync<bool> _released{this, &HeldItemRider::OnReleasedChanged};
    Vector3 _place; // relative to what it follows
    Quaternion _rotation;
    std::vector<Ref<Renderer>> _renderers;
};
