// A pipe that can burst. It then sprays from all its joints, filling the room with steam and the pit with water, until
// players have patched each leak with what the crew digs, paying for it from a bucket.
#pragma once

#include "engine/math/Curve.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "game/audio/SoundFX.h"
#include "game/player/items/IWorldInfo.h"
#include "game/words/ResourceType.h"

class Bucket;
class Door;
class HeldItem;
class PipeLeak;
class SteamPlume;
class WaypointTarget;

struct BurstPipeSaveData {
    std::string pipeId;
    bool everBurst = false;
    int patchedMask = 0;
    bool leaking = false;
    RECORD(BurstPipeSaveData);
};

class BurstPipe : public NetworkComponent, public IWorldInfo {
    COMPONENT(BurstPipe, NetworkComponent);

public:
    static std::vector<BurstPipe*> All();
    static bool AnyLeaking();
    static Event<BurstPipe&>& FullyPatched(); // on the server: its last leak is closed

    int LeakCount() const { return int(leaks.size()); }
    int PatchedCount() const;
    bool AllPatched() const { return LeakCount() > 0 && PatchedCount() == LeakCount(); }
    bool IsLeaking() const { return _burst && !AllPatched(); }
    bool CanBurst() const; // not if it is behind a door that nobody has ever opened
    const std::string& SaveId() const { return saveId; }

    // On the server
    void ServerBurst();
    void ServerResetIntact(); // it no longer counts as burst; its looks stay

    // For its leaks, on any peer
    bool IsLeakOpen(const PipeLeak& leak) const;
    ResourceType RequiredResource() const { return requiredResource; }
    bool Accepts(const HeldItem* item) const;
    void RequestPatch(const PipeLeak& leak);
    void CmdPatch(Connection& sender, int index, Ref<Bucket> bucket); // from the player holding the bucket

    BurstPipeSaveData GetSaveData() const;
    void LoadSaveData(const BurstPipeSaveData& data);

    bool ShowInfo() const override { return _burst; }
    Transform* InfoAnchor() override;
    std::string GetInfoTitle() const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;

protected:
    void Awake() override;
    void Start() override;
    void OnClientStart() override { Apply(); }
    void Update() override;
    void OnDestroy() override;

private:
    int IndexOf(const PipeLeak& leak) const; // -1 if it belongs to another pipe
    bool IsPatched(int index) const { return _patchedMask >> index & 1; }
    void OnPatched(const int& old, const int& now);
    void Apply();
    void ShowWaypoint();

    // Set in the scene
    std::string saveId; // if empty, it isn't saved
    Ref<GameObject> intactMesh, brokenMesh;
    std::vector<Ref<PipeLeak>> leaks; // at most 31
    Sound leakLoop;
    Curve leakVolumeByOpenFraction; // the loop's, over the share of leaks that are open
    float leakLoopFadeOut = 0.5f;
    Sound patchSound;
    Ref<SteamPlume> steam;
    ResourceType requiredResource = ResourceType::EggShell;
    int repairCost = 25; // for each leak
    Ref<GameObject> infoAnchor;
    Ref<WaypointTarget> waypoint;
    Ref<Door> door;

    Sync<bool> _burst{this, &BurstPipe::Apply};
    Sync<bool> _everBurst{this, &BurstPipe::Apply};
    Sync<int> _patchedMask{this, &BurstPipe::OnPatched}; // a bit for each leak

    bool _doorEverOpened = false;
    SoundHandle _loop;
};
