// Turns collisions into dust, splinters and sounds. Whoever notices one queues it; the two surfaces decide
// what follows. One such component serves the whole scene.
#pragma once

#include "engine/effects/ImpactMaterial.h"
#include "engine/objects/Component.h"

#include <vector>

class Collider;
class ImpactObject;

struct Impact {
    Ref<ImpactObject> striking, struck; // either can be null
    Ref<Collider> collider;             // the struck thing's; can be null
    Vector3 point, normal;              // of the struck surface
    Vector3 velocity;                   // at which they met
    uint32_t striker = Striker::Thing;
    std::shared_ptr<ImpactMaterial> surface; // used if the struck thing has none of its own
};

class ImpactEffects : public Component {
    COMPONENT(ImpactEffects, Component);

public:
    std::shared_ptr<ImpactMaterial> usualSurface; // for things that have none

    static bool IsRunning();
    static void Queue(Impact impact); // does nothing while none is running

protected:
    // For games that know in other ways what things are made of; null means `usualSurface`.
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
