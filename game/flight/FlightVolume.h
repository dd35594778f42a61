// The air that drones fly through, with everything in it. Nothing is probed until a drone asks; then the building is
// probed over many frames. The egg counts as solid, however much of it is gone. Wherever something is built or taken
// down later, the air is probed again, and drones on their way replan. Doors count while they are shut.
#pragma once

#include "engine/navigation/NavigationMesh.h"
#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/flight/FlightSearch.h"

#include <string>

class FlightVolume : public Component, public Singleton<FlightVolume> {
    COMPONENT(FlightVolume, Component);

public:
    // The first call begins to probe the building. Until that is finished, nothing is free.
    bool IsReady();
    int Version() const { return _version; } // grows when routes might have changed
    bool Contains(Vector3 world);
    bool IsFree(Vector3 world);
    bool IsInsideEggMask(Vector3 world);
    bool HasHeadroom(Vector3 world, float height); // open air above the place
    bool CanReach(Vector3 from, Vector3 to);       // no wall or shut door in between
    bool TryFindPath(Vector3 from, Vector3 to, std::vector<Vector3>& path, float clearanceBelow = 0);
    void Rebuild(const Bounds& region); // something there changes in this frame
    void Restart();                     // everything might be different

protected:
    void Awake() override;
    void Update() override;

private:
    void EnsureStarted();
    Routine Bake();
    void MarkEgg();
    void FindRegions();
    bool IsBlocked(Vector3Int cell) const;
    bool IsInShutDoor(Vector3 place) const;
    void WatchDoors();
    void LookAgain(Bounds region);

    Vector3 size{80, 24, 80}; // metres, round the object
    float voxelSize = 1;
    std::vector<std::string> obstacleLayers{"Default"};
    float agentRadius = 0.6f;   // the air that a drone needs around it,
    float voxelPadding = 0.25f; // and a share of half a cube more
    int bakeVoxelsPerFrame = 4000;
    FlightStyle style;

    FlightGrid _grid;
    FlightSearch _search;
    std::vector<uint8_t> _eggSolid; // by cube; empty until the egg's shape is known
    uint32_t _obstacles = 0, _walls = 0;
    std::vector<Bounds> _changed; // regions to probe again
    std::vector<NavigationVolume> _shutDoors;
    int _waysSeen = -1; // as of Navigation::Changes
    bool _isStarted = false, _isReady = false;
    int _version = 0, _regionsOf = -1; // the version that the grid's regions are from
};
