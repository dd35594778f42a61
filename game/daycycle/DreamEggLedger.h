// Counts the eggs that players crack in their dreams while they wait in bed: tonight's, which they are paid for, and
// the total in this world.
//
// The dreamer's own screen counts immediately; the server's count is the one that is paid and saved.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Singleton.h"

#include <algorithm>

struct DreamEggEntry {
    uint64_t steamId = 0;
    int eggsCracked = 0;
    RECORD(DreamEggEntry);
};
struct DreamSaveData {
    std::vector<DreamEggEntry> entries;
    RECORD(DreamSaveData);
};

class DreamEggLedger : public NetworkComponent, public Singleton<DreamEggLedger> {
    COMPONENT(DreamEggLedger, NetworkComponent);

public:
    static constexpr float EggRespawnDelay = 0.35f; // real seconds until a dream shows the next one

    // After the first ones, each egg takes more hits than the one before. So whoever goes to bed at the bell can earn
    // about a third of the day's income again, but not all of it.
    static int ExtraHits(int eggsBefore) { return std::max(0, eggsBefore - EasyEggs) * 4; }

    // The local player's dream. Several dreams in one night count as one.
    void BeginDream();
    void ReportCrackedEgg();
    int DreamEggs() const { return _dreamEggs; }

    int LifetimeFor(uint64_t player) const; // on any peer

    // On the server
    int TonightCount(uint64_t player) const;
    void ConsumeTonight() { _tonight.Clear(); }
    DreamSaveData GetSaveData() const;
    void LoadSaveData(const DreamSaveData& data);

protected:
    void Awake() override;
    void OnServerStart() override;
    void Update() override;

private:
    static constexpr int EasyEggs = 20;

    void CmdCrackedEgg(Connection& sender);
    int SyncedLifetime(uint64_t player) const;

    SyncMap<uint64_t, int> _lifetime{this};

    // On the server
    OrderedMap<uint64_t, int> _tonight;
    double _bedtime = 0; // in real seconds

    // This peer's own dream
    int _dreamEggs = 0, _lifetimeBase = 0;
    bool _nightActive = false;
};
