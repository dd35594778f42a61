// A spike that players screw into the egg's flesh. Heals leave a ball around it open, and its lamp lights the tunnel.
// It comes loose when the flesh behind it is dug away.
//
// The server decides where it is; every peer shows it driving in, and holds it there.
//
//     TerrainSpike.cpp         in the flesh
//     TerrainSpike_Item.cpp    in somebody's hands, in a save
//     TerrainSpike_Looks.cpp   driving in, and its lamp
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"
#include "game/player/items/HeldItem.h"

class Light;
class ParticleSystem;
class Renderer;
struct RaycastHit;

class TerrainSpike : public HeldItem {
    COMPONENT(TerrainSpike, HeldItem);

public:
    bool IsEmbedded() const { return _embedded; }
    Vector4 ProtectSphere() const; // centre and radius in world space

    // On the server
    void ServerEmbed(Vector3 point, Vector3 normal); // on the flesh's surface
    void ServerComeLoose();
    void ServerTickAnchor(); // after the flesh has changed

    // For SpikeLightBudget
    bool LightGranted = false;
    bool WantsLight() const { return _embedded && _seated && _light; }
    Vector3 LightPosition() const;
    void BeginTimelapseLight();
    void EndTimelapseLight();

    bool HasActionTarget() const override;
    bool HeldInPlace() const override { return _embedded; }
    bool ReleasedIntoTerrain() const override { return _releasingIntoWall; }
    bool DropsWithPhysics() const override { return !_releasingIntoWall; }
    void GetItemAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;
    void OnPickUp() override;
    void OnUseStart() override;

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;
    void OnServerReload() override { ServerComeLoose(); } // the loaded egg's own spikes are driven in again

private:
    std::optional<RaycastHit> AimedAtTerrain() const;
    void CmdEmbed(Connection& sender, Vector3 point, Vector3 normal);
    Quaternion DriveRotation(Vector3 normal) const;
    bool ServerStillAnchored() const;
    void OnEmbeddedChanged(const bool& was, const bool& is);
    void ApplyEmbeddedState();

    // What players see of it
    void StartDrive();
    void DrillIn();
    void SettleDriven();
    void PlayUnwind();
    void TurnScrew(Quaternion rest, float turns);
    void SetProtectEffect(bool on);
    void SetIntensity(float target);

    // The shored ball
    Ref<GameObject> _protectCentre;
    float _protectRadius = 1;
    Ref<ParticleSystem> _protectEffect;
    Ref<Renderer> _intensityRenderer; // glows while the spike holds
    int _intensityMaterialIndex = 2;
    float _intensityDuration = 0.3f;
    Ref<Light> _light;
    float _lightFadeDuration = 0.8f;

    // How it is driven in, with axes in its own space
    float _embedReach = 2.5f, _embedDepth = 0.25f; // from the camera; for the tip
    Vector3 _shaftAxis{0, 0, 1}, _screwAxis{0, 0, 1};
    Ref<GameObject> _tip, _screw;
    float _approachDuration = 0.25f, _drillDuration = 0.4f, _unwindDuration = 0.25f;
    float _screwTurns = 3, _unwindTurns = 1;
    float _maxDriveAnimDistance = 3;
    Sound _drillSound, _removeSound;

    Sync<Vector3> _embedPos{this};
    Sync<Quaternion> _embedRot{this};
    Sync<Vector3> _embedNormal{this};
    Sync<bool> _embedded{this, &TerrainSpike::OnEmbeddedChanged};

    Vector3 _centreLocalOffset;
    float _tipOffset = 0; // from the origin along the shaft
    bool _seated = false; // it has reached the flesh
    int _anchorMisses = 0;
    bool _releasingIntoWall = false;
    Tween _drive, _glow;
    float _intensity = 0;
    float _lightFull = 0, _lightLevel = 0;
    std::optional<std::pair<bool, float>> _timelapseSaved; // the lamp's state
};
