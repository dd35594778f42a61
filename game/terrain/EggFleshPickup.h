// A piece of what was dug, on its way out of the hole. It shows its type's visual, scaled by its volume, rolls down
// along the way out, and comes to rest as a pickup that is worth its volume. The tunnels' earth comes out as such
// pieces, too.
//
//     auto& piece = *Instantiate(original, place, {}).Get<EggFleshPickup>();
//     piece.SetData(outward, volume, dugLayer);
//     NetworkServer::Spawn(piece.gameObject);
//     piece.Init(speed);
#pragma once

#include "engine/physics/Listeners.h"
#include "game/pickups/PhysicsPickup.h"
#include "game/pickups/PickupDrain.h"

class EggFleshPickup : public PhysicsPickup, public ContactListener {
    COMPONENT(EggFleshPickup, PhysicsPickup);

public:
    // Also works on a template: what a piece would need. Volumes are in m³; layers are those of DugLayers.
    float VisualScaleFor(float volume) const;
    float ClearanceRadius(float volume, int terrainTypeId) const;

    // On the server: before and after it is spawned.
    void SetData(Vector3 outward, float volume, int terrainTypeId);
    void Init(float speed);

    float Volume() const { return _volume; }
    bool DrainHasRoute() const { return _drain.HasRoute(); }
    bool DrainInContact() const { return _drain.InContact(); }

protected:
    void Awake() override;
    void OnClientStart() override;
    void OnContactBegin(const Contact& contact) override { _drain.RecordContact(contact); }
    void OnContactStay(const Contact& contact) override { _drain.RecordContact(contact); }

    void ConfigurePickup(ResourcePickup& pickup) override;
    ResourceType GetResourceType() const override;
    int GetSourceId() const override { return _terrainTypeId; }
    void ServerPhysicsStep() override { _drain.Step(); }
    bool CanSettleHere() const override { return _drain.CanSettle(); }

private:
    void SpawnVisual();
    const GameObject* ResolveVisualPrefab(int terrainTypeId) const;

    Ref<GameObject> _fallbackVisualPrefab; // for types without a visual
    float _visualScale = 1;                // for a piece of 1 m³
    std::shared_ptr<DrainSettings> _drainSettings;
    Sync<float> _volume{this};
    Sync<int> _terrainTypeId{this};
    PickupDrain _drain;
};
