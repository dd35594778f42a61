// Simulates a whole crew without players, on the host, to see whether agitation, events, puzzles and robots stay
// interesting over many days. "crewsim" starts it, "crewstop" ends it; build/dev/tools/balance runs days of it in a
// minute.
//
// It opens the lobby in the morning and confirms the results at night. Its diggers swing at the egg as players would,
// until the egg warns them off; now and then one of them solves the calming station's puzzle. Robots are bought, taught
// and repaired, and pipes patched. A log of events goes into a table in the folder CrewSim, beside the saves.
//
//     CrewSimHarness.cpp          a run, its days, robots and puzzles
//     CrewSimHarness_Digging.cpp  the diggers
//     CrewSimHarness_Table.cpp    the table of what happened
#pragma once

#include "engine/math/Random.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <fstream>
#include <map>
#include <optional>
#include <string>
#include <vector>

class BotBreakdown;
class EggMeshGenerator;
class EggShellManager;
class EggShellSync;
class EggTerrainSync;
class GarageDoor;
class Pickaxe;
class Shovel;
class TipTriggers;
struct RaycastHit;

class CrewSimHarness : public Component {
    COMPONENT(CrewSimHarness, Component);

public:
    enum class MovePolicy : int32_t { OnHeatTip, Never, Timed }; // when a digger looks for another place

    struct Digger {
        std::string label = "Digger";
        MovePolicy move = MovePolicy::OnHeatTip;
        float moveEveryMinutes = 3;
        bool doesPuzzles = true;
        float digRatePerMinute = 46; // swings
        float diggingShare = 0.3f;   // of its time
        float burstMinutes = 1.5f;   // of digging before a rest
        RECORD(Digger);

        // Its place at the egg: where it swings from, the direction inward, and the point on the surface
        bool hasSite = false, digging = false;
        Vector3 eye, axis, siteSurface;
        float deepest = 0; // the closest it has dug to the egg's middle
        float swingDebt = 0;
        double siteStartedAt = 0, busyUntil = 0, phaseUntil = 0, lastHotSwingAt = 0;
        int swings = 0, moves = 0;
        int failedSwings = 0, hotSwings = 0, stalledSwings = 0, noHeatSwings = 0; // in a row
        std::string lastHit;
    };

    void Run();
    void Stop();
    void Hire(std::vector<Digger> diggers, int seed); // for the next run
    bool IsRunning() const { return _running; }
    const std::string& Status() const { return _status; }
    std::string Summary() const;

    struct Counts {
        int heatEvents = 0, otherEvents = 0, puzzlesSolved = 0, puzzlesIgnored = 0, botRepairs = 0;
        int shellHits = 0, peels = 0, digs = 0, dislodges = 0;
    };
    const Counts& Counted() const { return _counts; } // since the scene began

protected:
    void Awake() override;
    void Start() override;
    void Update() override;
    void OnDisable() override { Stop(); }

private:
    bool HasAll() const; // everything that the scene must set
    void Step();

    void FollowDay();
    void KeepBots();
    void BuyAndTeachBots();
    void PatchPipes();
    void FollowPuzzle();
    void ForgetPuzzle();

    // The diggers
    void Tick(Digger& digger);
    void FindSite(Digger& digger, const std::string& reason);
    Vector3 Aim(const Digger& digger);
    bool FindHit(const Digger& digger, Vector3 way, RaycastHit& hit) const;
    bool Swing(Digger& digger); // true if the egg felt it, or if the digger has given up its place
    void Fail(Digger& digger, const std::string& reason);
    bool IsStalled(Digger& digger, float fromMiddle) const;
    void HeedHeat(Digger& digger, Vector3 place);
    enum class Effect { None, Cool, Heat }; // how the egg reacts
    Effect Work(const RaycastHit& hit, std::string& told);
    bool Dig(const RaycastHit& hit);

    // The table
    void OpenTable();
    void Write(const char* kind, const std::string& detail);
    void Sample();

    // Set in the scene
    Ref<EggShellSync> _shellSync;
    Ref<EggShellManager> _shell;
    Ref<EggTerrainSync> _terrainSync;
    Ref<EggMeshGenerator> _egg;
    Ref<GarageDoor> _lobbyDoor;
    std::vector<Digger> _diggers{Digger()};
    float _solveChance = 0.9f;
    Vector2 _solveDelaySeconds{10, 40};
    Ref<Shovel> _shovel; // whose strength the diggers have
    Ref<Pickaxe> _pickaxe;
    float _peelStrength = 1;
    float _reach = 2.5f, _castRadius = 0.15f, _aimSpreadDeg = 30;
    int _giveUpAfterFailedSwings = 8, _giveUpAfterStalledSwings = 30, _giveUpAfterNoHeatSwings = 20;
    float _minDistanceFromCentre = 1.5f;
    float _minSiteHeight = -0.2f; // of the direction from the egg's middle
    bool _unlockAndMaxBots = true;
    float _botRepairDelay = 10, _pipeRepairDelay = 240;
    bool _depositWithoutBadge = true;
    bool _runOnStart = false;
    float _timeScale = 1;
    bool _suppressTelemetry = true, _writeCsv = true;
    float _sampleEveryGameMinutes = 10;
    int _seed = 1;

    bool _running = false;
    std::string _status = "idle";
    Random _random{1};
    float _prevTimeScale = 1;
    Counts _counts;
    Ref<TipTriggers> _tips; // tells players, too, when to dig elsewhere

    bool _puzzleSeen = false;
    double _solveAt = -1; // -1: nobody will
    Digger* _solver = nullptr;
    std::map<BotBreakdown*, double> _brokenSince;
    double _nextBotSetupAt = 0, _nextReadyAt = 0;
    double _dryUntil = 0; // no pipe leaked until then

    std::optional<std::ofstream> _csv;
    float _nextSampleClock = -1, _lastSampleClock = 1e30f;
};
ENUM(CrewSimHarness::MovePolicy);
