// Closes the places where the crew has stirred the egg up most: its flesh grows back there, one place after another,
// and they cool down. There is one per scene, for the server.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"

#include <string>

class AgitationManager;
class EggTerrainSync;

class EggHealDirector : public Component, public Singleton<EggHealDirector> {
    COMPONENT(EggHealDirector, Component);

public:
    bool IsHealing() const { return _isHealing; }
    bool ServerHasHealableSpot() const;
    void ServerCloseHotSpotsNow(); // does nothing if there are none, or while it is healing
    Routine ServerHealHotSpots();  // the same for developers: it logs why it does nothing

protected:
    void Awake() override;

private:
    float Separation() const { return _minSeparation > 0 ? _minSeparation : 2 * _minHealRadius; }
    float RadiusFor(const AgitationManager& egg, Vector3 centre, float heat01) const;
    std::vector<Vector4> PickSpheres(const AgitationManager& egg) const; // centres and radii
    Routine Heal(std::vector<Vector4> spheres, size_t* closed);

    // Set in the scene.
    Ref<EggTerrainSync> _terrainSync;
    int _maxSpots = 3;
    float _minHeat01 = 0.3f; // of a place
    float _minHealRadius = 1.5f, _maxHealRadius = 5;
    float _zoneEdgeFraction = 0.6f; // where a place ends, as a share of its heat
    float _weakZoneScale = 0.45f;   // how much of a place heals if it is barely hot enough
    float _minSeparation = 0;       // 0: twice the smallest radius
    float _healAmount = 1, _narrowMetres = 0.5f;
    std::string _regenAnnouncementId = "EggRegen";
    float _healSeconds = 2.5f;
    float _coolFraction = 1;

    bool _isHealing = false;
};
