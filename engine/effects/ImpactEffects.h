// Turns collisions into dust, splinters and sounds. Whoever notices one queues it; what follows is up to the
// two surfaces. One such component in the scene serves all.
#pragma once

#include "engine/effects/ImpactMaterial.h"
#include "engine/objects/Component.h"

#include <vector>

class Collider;
class ImpactObject;

struct Impact {
    Ref<ImpactObject> striking, struck; // either may be none
    Ref<Collider> collider;             // of the struck thing; may be none
    Vector3 point, normal;              // of the struck surface
    Vector3 velocity;                   // with which they met
    uint32_t striker = Striker::Thing;
    std::shared_ptr<ImpactMaterial> surface; // that counts when the struck thing has none of its own
};

class ImpactEffects : public Component {
    COMPONENT(ImpactEffects, Component);

public:
    std::shared_ptr<ImpactMaterial> usualSurface; // of what has none

    static bool IsRunning();
    static void Queue(Impact impact); // does nothing while none is running

protected:
    // For games that know by other means what things are made of; none: `usualSurface`.
    virtual std::shared_ptr<ImpactMaterial> SurfaceOf(const Collider&) const { return nullptr; }

    void OnEnable() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    void Play(const Impact& impact);
    void Play(const ImpactMaterial* surface, const Impact& impact);

    std::vector<Impact> _queue;
    std::vector<Ref<GameObject>> _playing; // removed once they have finished
};
