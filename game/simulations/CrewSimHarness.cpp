/*
 * Drives the simulated crew through the game's own managers. Run clears the last run's state,
 * switches game-wide overrides on and listens for events; Update then calls Step in each frame
 * until Stop ends the overrides for crew size and badges. Step follows the day and keeps the
 * robots in every phase, but patches pipes, follows the puzzle and lets the diggers work only in
 * the work phase. The puzzle's solver is a pointer into _diggers, so that vector must not change
 * while a run holds one.
 */
#include "game/simulations/CrewSimHarness.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/agitation/AgitationManager.h"
#include "game/day/GamePause.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/events/EventDirector.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/BotFleetManager.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/machines/DepositMachine.h"
#include "game/menus/TipTriggers.h"
#include "game/services/SteamAchievements.h"
#include "game/settings/DebugConsole.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/Pickaxe.h"
#include "game/tools/Shovel.h"

DESCRIBE_ENUM(CrewSimHarness::MovePolicy, OnHeatTip, Never, Timed)
DESCRIBE_RECORD(CrewSimHarness::Digger, label, move, moveEveryMinutes, doesPuzzles, digRatePerMinute,
                diggingShare, burstMinutes)
COMPONENT_CLASS(CrewSimHarness) {
    PRIVATE_FIELDS(shellSync, shell, terrainSync, egg, lobbyDoor, diggers, solveChance, solveDelaySeconds,
                   shovel, pickaxe, peelStrength, reach, castRadius, aimSpreadDeg, giveUpAfterFailedSwings,
                   giveUpAfterStalledSwings, giveUpAfterNoHeatSwings, minDistanceFromCentre, minSiteHeight,
                   unlockAndMaxBots, botRepairDelay, pipeRepairDelay, depositWithoutBadge, runOnStart,
                   timeScale, suppressTelemetry, writeCsv, sampleEveryGameMinutes, seed);
}

// A run

void CrewSimHarness::Awake() {
    auto need = [](bool isThere, const char* name) {
        if (!isThere) LogError("CrewSimHarness: '{}' is not assigned", name);
    };
    need(bool(_shellSync), "_shellSync");
    need(bool(_shell), "_shell");
    need(bool(_terrainSync), "_terrainSync");
    need(bool(_egg), "_egg");
    need(bool(_lobbyDoor), "_lobbyDoor");
    need(bool(_shovel), "_shovel");
    need(bool(_pickaxe), "_pickaxe");

    auto bind = [this](const char* name, void (CrewSimHarness::*operation)()) {
        // The console can outlive this component, so the command holds a Ref and does nothing once
        // that is empty. It logs the status because Run reports a refusal only there.
        DebugConsole::RegisterCommand(name, [self = Ref<CrewSimHarness>(this), operation](std::string_view) {
            if (!self) return;
            (self.Get()->*operation)();
            LogInfo("[CrewSim] {}", self->Status());
        });
    };
    bind("crewsim", &CrewSimHarness::Run);
    bind("crewstop", &CrewSimHarness::Stop);
}

void CrewSimHarness::Start() {
    if (_runOnStart) Run();
}

bool CrewSimHarness::HasAll() const {
    return _shellSync && _shell && _terrainSync && _egg && _lobbyDoor && _shovel && _pickaxe;
}

void CrewSimHarness::Hire(std::vector<Digger> diggers, int seed) {
    // Replacing the vector during a run could leave _solver pointing into freed memory, so the
    // call is ignored then.
    if (_running) return;
    _diggers = std::move(diggers);
    _seed = seed;
}

void CrewSimHarness::Run() {
    if (_running) return;
    if (!NetworkServer::IsActive()) return void(_status = "host only");
    if (!HasAll()) return void(_status = "missing references (see console)");
    _running = true;
    // Seeded afresh, so that runs with the same seed start on the same random sequence.
    _random = Random(uint32_t(_seed));
    for (Digger& digger : _diggers) {
        digger.hasSite = digger.digging = false;
        digger.swings = digger.failedSwings = digger.moves = 0;
        digger.busyUntil = digger.phaseUntil = 0;
        digger.swingDebt = 0;
    }
    ForgetPuzzle();
    _tips = GameObject::Find<TipTriggers>();
    _brokenSince.clear();
    _nextBotSetupAt = 0;
    // A paused game has a scale of 0, and Stop would bring that back and freeze the game, so 1 is
    // remembered instead.
    _prevTimeScale = GamePause::IsPaused() ? 1 : Time::Scale();
    if (!GamePause::IsPaused()) Time::SetScale(_timeScale);
    if (_suppressTelemetry) PlaytestReport::Suppress();
    SteamAchievements::HarnessSuppressed() = true; // until the program ends
    if (_depositWithoutBadge) DepositMachine::AcceptWithoutBadge() = true;
    // At least 1, even without diggers, since 0 is the value with which Stop ends the override.
    AgitationManager::CrewSizeOverride() = std::max(1, int(_diggers.size()));
    EventDirector::ServerEventBegan().Add(this, [this](const std::string& id, bool fromHeat) {
        ++(fromHeat ? _counts.heatEvents : _counts.otherEvents);
        Write(fromHeat ? "heat_event" : "event", id);
    });
    if (_writeCsv) OpenTable();
    _status = "running";
    LogInfo("[CrewSim] started: {} digger(s), time scale {}", _diggers.size(), _timeScale);
}

void CrewSimHarness::Stop() {
    // OnDisable calls this too, so without a run it must leave the game-wide settings alone.
    if (!std::exchange(_running, false)) return;
    if (!GamePause::IsPaused()) Time::SetScale(_prevTimeScale);
    ForgetPuzzle();
    DepositMachine::AcceptWithoutBadge() = false;
    AgitationManager::CrewSizeOverride() = 0;
    EventDirector::ServerEventBegan().Remove(this);
    _csv.reset();
    _status = "stopped";
    LogInfo("[CrewSim] stopped. {}", Summary());
}

std::string CrewSimHarness::Summary() const {
    // Moves are counted in each digger and start at 0 with every run, while _counts goes on from
    // the scene's start, so after a second run the two cover different spans.
    int moves = 0;
    for (const Digger& digger : _diggers) moves += digger.moves;
    return fmt::format(
        "day {}, heat events {}, other events {}, puzzles solved {} / ignored {}, moves {}, hits {}, "
        "peels {}, digs {}, dislodges {}, bot repairs {}",
        EventDirector::CurrentDay(), _counts.heatEvents, _counts.otherEvents, _counts.puzzlesSolved,
        _counts.puzzlesIgnored, moves, _counts.shellHits, _counts.peels, _counts.digs, _counts.dislodges,
        _counts.botRepairs);
}

void CrewSimHarness::Update() {
    if (!_running) return;
    if (!NetworkServer::IsActive()) return Stop();
    if (_shell && _shell->IsInitialized()) Step();
}

void CrewSimHarness::Step() {
    float scale = Time::Scale(); // 0 while the game is paused
    // Puts the run's own speed back whenever something else has changed it, but leaves 0 alone so
    // that a pause holds.
    if (scale > 0 && !Approximately(scale, _timeScale)) Time::SetScale(_timeScale);
    FollowDay();
    if (_unlockAndMaxBots) KeepBots();
    if (BreakManager::IsWorkPhase()) {
        PatchPipes();
        FollowPuzzle();
        for (Digger& digger : _diggers) Tick(digger);
    }
    Sample();
}

void CrewSimHarness::FollowDay() {
    if (!BreakManager::Instance()) return;
    if (!BreakManager::IsDayActive() && !_lobbyDoor->IsOpen()) _lobbyDoor->ServerOpen();
    // Unscaled time, so that even a fast run tries at most once in a real second.
    if (!BreakManager::IsSleepPhase() || Time::Unscaled() < _nextReadyAt) return;
    _nextReadyAt = Time::Unscaled() + 1;
    ShiftSummaryManager* results = ShiftSummaryManager::Instance();
    if (results && !results->IsLocalPlayerReady()) results->SetLocalReady(true);
}

// Robots

void CrewSimHarness::KeepBots() {
    constexpr double SetupInterval = 30;
    constexpr int MostRepairs = 64; // enough strokes to finish any repair
    if (Time::Now() >= _nextBotSetupAt && BotFleetManager::Instance()) {
        _nextBotSetupAt = Time::Now() + SetupInterval;
        BuyAndTeachBots();
    }
    // A copy, so that the loop holds even if a repair changes the list.
    for (BotBreakdown* bot : std::vector(BotBreakdown::All())) {
        if (!bot->IsPurchased()) continue;
        if (!bot->IsBroken()) {
            _brokenSince.erase(bot);
            continue;
        }
        // try_emplace keeps the time at which the breakdown was first seen: if that was 100 and
        // the delay is 10, the robot is repaired from 110 on.
        double since = _brokenSince.try_emplace(bot, Time::Now()).first->second;
        if (Time::Now() - since < double(_botRepairDelay)) continue;
        for (int i = 0; i < MostRepairs && bot->IsBroken(); ++i) bot->ServerRepair(1);
        _brokenSince.erase(bot);
        ++_counts.botRepairs;
        Write("bot_repair", bot->gameObject.name);
    }
}

void CrewSimHarness::BuyAndTeachBots() {
    auto sellsBots = [](const GarageTerminal& terminal) { // or opens the shutter in front of them
        return BotFleetManager::TryGetBotType(terminal) || terminal.TerminalId() == "garage";
    };
    for (GarageTerminal* terminal : GameObject::FindAll<GarageTerminal>())
        if (!terminal->IsUnlocked() && sellsBots(*terminal)) terminal->ServerForceUnlock();
    for (BotLevel* bot : GameObject::FindAll<BotLevel>())
        if (bot->CanRaiseLevel()) bot->ServerSetLevel(bot->MaxLevel());
}

// Leaks run until somebody patches them, and these diggers have no buckets.
void CrewSimHarness::PatchPipes() {
    EventDirector* director = EventDirector::Instance();
    WorldEvent* event = director ? director->FindEvent("PipeBurstEvent") : nullptr;
    // _dryUntil moves along with the clock while no leak runs and stands still once one does, so
    // the difference below is the leak's age. With a delay of 240, a leak that began just after
    // 1000 is ended at about 1240.
    if (!event || !event->IsRunning()) _dryUntil = Time::Now();
    if (Time::Now() - _dryUntil < double(_pipeRepairDelay)) return;
    director->ServerEnd(*event);
    Write("pipes_patched", "");
}

// The calming station

void CrewSimHarness::FollowPuzzle() {
    CreatureWarningDirector* station = CreatureWarningDirector::Instance();
    if (!station) return;
    if (station->State() != CreatureWarningDirector::StationState::Puzzle) {
        // Only a puzzle that nobody was going to solve counts as ignored; _solveAt is below 0 just
        // in that case.
        if (_puzzleSeen && _solveAt < 0) {
            ++_counts.puzzlesIgnored;
            Write("puzzle_expired_or_dropped", "");
        }
        return ForgetPuzzle();
    }
    if (!std::exchange(_puzzleSeen, true)) {
        // Runs once for each lit puzzle and picks the willing digger with the fewest swings, so
        // that the work is shared. On a tie the earlier one stays: of 12, 7 and 7 swings, the
        // second digger is chosen.
        for (Digger& digger : _diggers)
            if (digger.doesPuzzles && (!_solver || digger.swings < _solver->swings)) _solver = &digger;
        if (_solver && _random.Value() < _solveChance) {
            // With the range 10 to 40, a random value of 0.5 gives 25 seconds. The solver is
            // marked busy for just as long.
            float delay = Lerp(_solveDelaySeconds.x, _solveDelaySeconds.y, _random.Value());
            _solveAt = _solver->busyUntil = Time::Now() + double(delay);
            Write("puzzle_lit", fmt::format("{} will solve in {:.0f}s", _solver->label, delay));
        } else {
            // This digger never took the puzzle on, so ForgetPuzzle must not find it here and
            // clear its busyUntil.
            _solver = nullptr;
            Write("puzzle_lit", "ignored");
        }
    }
    if (_solveAt < 0 || Time::Now() < _solveAt) return;
    if (station->ServerDebugSolve()) {
        ++_counts.puzzlesSolved;
        Write("puzzle_solved", _solver ? _solver->label : "");
    }
    ForgetPuzzle();
}

void CrewSimHarness::ForgetPuzzle() {
    _puzzleSeen = false;
    _solveAt = -1;
    // Has to come before the pointer is cleared; otherwise a solver whose puzzle ended early would
    // stay marked busy until its old time.
    if (_solver) _solver->busyUntil = 0;
    _solver = nullptr;
}
