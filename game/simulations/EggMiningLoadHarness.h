// Mines places all over the egg, from top to bottom: as much as a crew does in many days, to test whatever has to cope
// with that, such as saves and joiners. "mine" starts it.
#pragma once

#include "engine/objects/Routine.h"
#include "game/simulations/EggHarness.h"

class EggMiningLoadHarness : public EggHarness {
    COMPONENT(EggMiningLoadHarness, EggHarness);

public:
    // Set in the scene
    int _siteCount = 16;
    float _siteRadius = 2.5f;
    int _passesPerSite = 4, _digsPerSite = 6;
    float _releaseThreshold = 0.35f; // below this, a piece of shell comes loose
    float _digWeight = 1, _digRadius = 0.6f, _digStepInward = 0.45f;
    bool _dislodgeDeposits = true;
    float _passDelay = 0.05f;
    int _stopAtOperationCount = 0; // in the shell's log; it stops after the site that reaches this many; 0: never
    bool _runOnStart = false;
    int _randomSeed = 12345;

    void MineSession();
    std::string Summary() const;

protected:
    void Awake() override;
    void Start() override;

private:
    Routine MineWhenReady();
    Routine Mine();
    Routine MineSite(Vector3 place, Vector3 inward);
    Vector3 SiteDirection(int site) const;

    int _sitesDone = 0, _shellHits = 0, _peels = 0, _digs = 0, _dislodges = 0;
};
