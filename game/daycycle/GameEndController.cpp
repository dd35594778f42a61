#include "game/daycycle/GameEndController.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/broadcast/PADirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/SpeedrunTimer.h"
#include "game/devtools/PlaytestReport.h"
#include "game/notices/EyelidUI.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/camera/CinematicSequence.h"
#include "game/services/Achievements.h"
#include "game/services/Leaderboards.h"

COMPONENT_CLASS(GameEndController) {
    FIELDS(endUI, cookedCutscene, crewPlaces, passOutAfterLineSeconds, gasAfterLineStartSeconds,
           cutsceneAfterPassOutSeconds, endOnLastPieceEaten);
    RPC(RpcEndStats);
    RPC(RpcPlayCookedCutscene);
    TARGET(TargetMissed);
}

namespace {
constexpr const char* Thanks = "ContributionThanks"; // the announcer's
constexpr double MaxEyelidWait = 5;
constexpr float EyesClose = 0.7f; // seconds, even on a slow line

PeerLocal<Event<bool>> s_gameOver;
PeerLocal<Event<>> s_passOutCleared;
PeerLocal<Event<GameEnding, bool&>> s_debugEnd;
}

GameEnding GameEndController::Ending() { return Instance() ? Instance()->_ending.Get() : GameEnding::None; }
bool GameEndController::IsEndScreenPlaying() {
    return Instance() && Instance()->endUI && Instance()->endUI->IsPlaying();
}
bool GameEndController::EndingUnderway() {
    return Instance() && (Instance()->_endingUnderway || Ending() != GameEnding::None);
}
Event<bool>& GameEndController::ServerOnGameOver() { return *s_gameOver; }
Event<>& GameEndController::PassOutCleared() { return *s_passOutCleared; }
Event<GameEnding, bool&>& GameEndController::ServerOnDebugEnd() { return *s_debugEnd; }

void GameEndController::Awake() {
    *s_instance = this;
    if (!endUI) LogError("GameEndController: endUI not assigned.");
    if (!cookedCutscene) LogError("GameEndController: cookedCutscene not assigned");
    if (!gameObject.Get<SpeedrunTimer>())
        LogError("GameEndController: no SpeedrunTimer on '{}'", gameObject.name);
}

void GameEndController::OnEndingChanged() {
    if (_ending == GameEnding::Escaped && endUI) endUI->Play(GameEnding::Escaped);
}

// On the server

void GameEndController::ServerRegisterPiece() {
    SERVER_ONLY();
    ++_registered;
}

void GameEndController::ServerReportPieceEaten() {
    SERVER_ONLY();
    ++_eaten;
    if (endOnLastPieceEaten && _registered > 0 && _eaten >= _registered) ServerEndGame(GameEnding::Cooked);
}

void GameEndController::ServerEndingStarted() {
    SERVER_ONLY();
    Day::ServerBeginLastScene();
    if (!std::exchange(_endingUnderway, true)) GameManager::SeatsChanged().Raise();
}

void GameEndController::ServerEndGame(GameEnding ending) {
    SERVER_ONLY();
    if (ending == GameEnding::None || _ending != GameEnding::None) return;
    bool isReal = !_debugNames;
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerClearQueue("the end");
    _ending = ending;
    Day::ServerSetGameOver();
    ServerEndingStarted();
    if (isReal) PlaytestReport::Milestone(ending == GameEnding::Cooked ? "ending_Cooked" : "ending_Escaped");
    if (auto* timer = gameObject.Get<SpeedrunTimer>()) timer->ServerFinish(ending, !isReal);
    ServerOnGameOver().Raise(isReal);
    SendStats();
    if (isReal) {
        Achievements::ServerGrantCrew(ending == GameEnding::Escaped ? "FREE_RANGE" : "WELL_DONE");
        Leaderboards::ServerSyncLifetimeCrew();
    }
    if (ending == GameEnding::Cooked) StartRoutine(ServerCookedEnding());
}

void GameEndController::SendStats() {
    if (!endUI) return;
    _stats = _debugNames ? endUI->DebugFakeStats(*_debugNames) : endUI->ServerCollectStats();
    Send<&GameEndController::RpcEndStats>(_stats.names, _stats.values);
}

void GameEndController::SyncToClient(Connection& client) {
    if (_ending != GameEnding::None)
        Send<&GameEndController::TargetMissed>(client, _stats.names, _stats.values, _hasCutsceneBegun);
}

Routine GameEndController::ServerCookedEnding() {
    Ref<BreakManager> gas = BreakManager::Instance();
    Ref<PADirector> announcer = PADirector::Instance();
    if (!gas) LogError("GameEndController: no BreakManager");
    if (!announcer) LogError("GameEndController: no PADirector");

    // The gas comes while the crew is being thanked, and has filled the room by the last word.
    auto isSpoken = std::make_shared<std::optional<bool>>(); // the callback can outlive this object
    float spokenSeconds = 0;
    if (announcer) {
        spokenSeconds = announcer->ServerEstimateSeconds(Thanks);
        announcer->ServerAnnounce(Thanks, "", false,
                                  [isSpoken](bool isBeingSaid) { *isSpoken = isBeingSaid; });
        co_await Until{[&] { return isSpoken->has_value() || !announcer; }};
    }
    if (isSpoken->value_or(false)) {
        float delay = spokenSeconds > 0 ? Min(gasAfterLineStartSeconds, spokenSeconds) : 0;
        if (delay > 0) co_await Seconds{delay};
        if (gas) gas->ServerStartEndingGas(Max(spokenSeconds - delay, gas->GasFadeInDuration()));
        if (spokenSeconds > 0)
            co_await Seconds{spokenSeconds - delay};
        else
            co_await Until{[&] { return !announcer || announcer->ServerQuietSeconds() >= 0; }};
        co_await Seconds{passOutAfterLineSeconds};
    } else if (gas) {
        gas->ServerStartEndingGas(gas->GasFadeInDuration());
        co_await Seconds{gas->GasPreRagdollDelay()};
    }
    if (gas) gas->ServerEndingPassOut();
    co_await Seconds{EyesClose};
    Player::ServerPlace(Player::All(), crewPlaces); // everyone is in the film, wherever the gas found them
    co_await Seconds{Max(0, cutsceneAfterPassOutSeconds - EyesClose)};
    _hasCutsceneBegun = true;
    Send<&GameEndController::RpcPlayCookedCutscene>();
}

void GameEndController::ServerDebugEnd(GameEnding ending, std::vector<std::string> fakeNames) {
    SERVER_ONLY();
    if (_ending != GameEnding::None) return LogWarning("[GameEndController] game already ended");
    _debugNames = std::move(fakeNames);
    bool isOnItsWay = false;
    if (ending == GameEnding::Escaped || !endOnLastPieceEaten) {
        ServerOnDebugEnd().Raise(ending, isOnItsWay);
        if (!isOnItsWay)
            LogError("[GameEndController] no {} in scene",
                     ending == GameEnding::Escaped ? "ExitDoor" : "idle CoopOven");
    }
    if (!isOnItsWay) ServerEndGame(ending);
}

// On every peer

void GameEndController::RpcEndStats(std::vector<std::string> names, std::vector<int64_t> values) {
    if (endUI) endUI->ReceiveStats({std::move(names), std::move(values)});
}

void GameEndController::TargetMissed(Connection&, std::vector<std::string> names, std::vector<int64_t> values,
                                     bool hasCutsceneBegun) {
    RpcEndStats(std::move(names), std::move(values));
    if (hasCutsceneBegun) EndsAlone();
}

void GameEndController::RpcPlayCookedCutscene() {
    if (!_cooked.IsRunning()) _cooked = StartRoutine(CookedCutsceneWhenBlack());
}

// Does what is left to do: the server would still have thanked the crew, and put it to sleep.
bool GameEndController::EndsAlone() {
    if (Ending() == GameEnding::Cooked && !IsEndScreenPlaying()) {
        if (EyelidUI* eyelids = EyelidUI::Instance()) eyelids->Close();
        Instance()->RpcPlayCookedCutscene();
    }
    return Ending() != GameEnding::None;
}

Routine GameEndController::CookedCutsceneWhenBlack() {
    auto isDark = [] { return !EyelidUI::Instance() || EyelidUI::Instance()->IsClosed(); };
    double latest = Time::Now() + MaxEyelidWait;
    co_await Until{[&] { return isDark() || Time::Now() >= latest; }};
    if (!isDark()) LogError("GameEndController: eyelids never closed");

    if (cookedCutscene) {
        cookedCutscene->CutAway.Add(this, [this] { ClearPassOut(); });
        cookedCutscene->PlayFromBlack();
        if (!cookedCutscene->IsPlaying()) ClearPassOut();
    }
    if (endUI) endUI->Play(GameEnding::Cooked);
}

void GameEndController::ClearPassOut() {
    cookedCutscene->CutAway.Remove(this);
    if (BreakManager* day = BreakManager::Instance()) day->EndGasVisual();
    if (EyelidUI* eyelids = EyelidUI::Instance()) eyelids->OpenImmediate();
    PassOutCleared().Raise();
}
