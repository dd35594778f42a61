// The pockets in the egg's flesh as they were found last, kept for one user and searched anew after digging:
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
          heldRescanInterval = 60; // seconds between two looks: without pockets, and with some
    RECORD(EggRecessCache);

    void Bind(Component& owner, EggTerrain* terrain); // which has this cache as a field
    void Tick();
    void Rescan();                   // now, unless it is being done
    Routine Refresh(float patience); // waits so many seconds for a new answer, if one is needed

    const std::vector<EggRecessSpot>& Spots() const { return _spots; }
    std::vector<EggRecessSpot> PickRandom(int count) const; // different ones
    bool IsStale() const;                                   // the egg was dug since
    bool HasAnswer() const {
        return _scans > 0 && !_unavailable;
    }                             // else nobody knows whether there are pockets
    std::string Describe() const; // for developers

private:
    void Take(std::vector<EggRecessSpot>* spots, const EggRecessStats& stats, int version);

    Ref<Component> _owner;
    Ref<EggTerrain> _terrain;
    std::vector<EggRecessSpot> _spots;
    EggRecessStats _stats;
    bool _scanning = false, _unavailable = false; // the last scan could not be made
    int _scans = 0, _scannedVersion = -1;
    double _nextScan = 0;
};
