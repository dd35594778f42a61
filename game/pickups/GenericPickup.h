// A loose piece with a given resource and value, such as the crystals that fall out of a broken geode.
#pragma once

#include "engine/physics/Listeners.h"
#include "game/pickups/PhysicsPickup.h"
#include "game/pickups/PickupDrain.h"

class GenericPickup : public PhysicsPickup, public ContactListener {
    COMPONENT(GenericPickup, PhysicsPickup);

public:
    ResourceType resourceType = ResourceType::EggChalaziteCrystal;
    int units = 1;
    Ref<GameObject> visual;
    float minScale = 0.8f, maxScale = 1.2f;
    float maxDepenetrationSpeed = 1;
    std::shared_ptr<DrainSettings> drainSettings;

    // On the server. Null without a template.
    static GenericPickup* ServerSpawn(const GameObject* original, Vector3 position, Quaternion rotation,
                                      Vector3 direction, float speed);
    float TypicalVolume() const; // of an average piece; works for templates too

protected:
    void Awake() override;
    void OnClientStart() override;
    void OnContactBegin(const Contact& contact) override { _drain.RecordContact(contact); }
    void OnContactStay(const Contact& contact) override { _drain.RecordContact(contact); }

    void ConfigurePickup(ResourcePickup& pickup) override;
    ResourceType GetResourceType() const override { return resourceType; }
    int GetSourceId() const override; // the template's asset id
    void ServerPhysicsStep() override { _drain.Step(); }
    bool CanSettleHere() const override { return _drain.CanSettle(); }

private:
    float LargestScale() const { return minScale > maxScale ? minScale : maxScale; }
    void ApplyScale();

    Sync<float> _scale{this, 1, &GenericPickup::ApplyScale};
    Vector3 _visualRestScale{1, 1, 1};
    PickupDrain _drain;
};
