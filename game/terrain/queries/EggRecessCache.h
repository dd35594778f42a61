// The last known pockets in the egg's flesh, kept for one user and searched for again after digging:
//
//     recesses.Bind(*this, terrain);  // Awake
//     recesses.Tick();                // each frame, on the server
//     for (const EggRecessSpot& spot : recesses.PickRandom(4)) …
#pragma once

#include "engine/objects/References.h"
#include "engine/objects/Routine.h"
#include "game/terrain/queries/EggRecessFinder.h"

class Component;
class EggTerrain;

class EggRecessCache {
public:
    EggRecessQuery query;
    float rescanInterval = 6,
          heldRescanInterval = 60; // seconds between searches: without pockets, and with some
    RECORD(EggRecessCache);

    void Bind(Component& owner, EggTerrain* terrain); // the owner has this cache as a field
    void Tick();
    void Rescan();                   // now, unless one is running
    Routine Refresh(float patience); // waits this many seconds for a new answer, if one is needed

    const std::vector<EggRecessSpot>& Spots() const { return _spots; }
    std::vector<EggRecessSpot> PickRandom(int count) const; // different ones
    bool IsStale() const;                                   // the egg has been dug since
    bool HasAnswer() const {
        return _scans > 0 && !_unavailable;
    }                             // otherwise it isn't known whether there are pockets
    std::string Describe() const; // for developers

private:
    void Take(std::vector<EggRecessSpot>* spots, const EggRecessStats& stats, int version);

    Ref<Component> _owner;
    Ref<EggTerrain> _terrain;
    std::vector<EggRecessSpot> _spots;
    EggRecessStats _stats;
    bool _scanning = false, _unavailable = false; // the last scan failed
    int _scans = 0, _scannedVersion = -1;
    double _nextScan = 0;
};
