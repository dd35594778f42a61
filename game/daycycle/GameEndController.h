// How the story ends, once and for all: the chicken is cooked, or it gets away. The server decides; every peer sees the
// last scene and then the end screen.
//
//     if (Day::IsGameOver()) return;
//     GameEndController::Instance()->ServerEndGame(GameEnding::Escaped);
//
// The exit door shows the escape. The other ending takes place here: the announcer thanks the crew, gas comes, and a
// cutscene plays before the players' closed eyes open again.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/session/JoinSync.h"

#include <optional>

class CinematicSequence;

enum class GameEnding : uint8_t { None, Cooked, Escaped };

// The crew's achievements, for the end screen: a value for each statistic and name, statistic by statistic
struct EndStatistics {
    std::vector<std::string> names;
    std::vector<int64_t> values;
};

// The screen that closes the story
class IEndScreen {
public:
    virtual ~IEndScreen() = default;
    virtual EndStatistics ServerCollectStats() const = 0;
    virtual EndStatistics DebugFakeStats(std::vector<std::string> names) const = 0;
    virtual void ReceiveStats(EndStatistics stats) = 0;
    virtual void Play(GameEnding ending) = 0;
    virtual bool IsPlaying() const = 0; // from then on
};

class GameEndController : public NetworkComponent, public JoinSync, public Singleton<GameEndController> {
    COMPONENT(GameEndController, NetworkComponent);

public:
    static GameEnding Ending();
    static bool IsEndScreenPlaying(); // on this peer
    static bool EndingUnderway();     // on the server: nobody can join any more
    static bool EndsAlone(); // on a client that has lost its server; false if there is no last scene to see
    static Event<bool>&
    ServerOnGameOver(); // before the crew's statistics are sent; false: only a developer's test
    static Event<>&
    PassOutCleared(); // on each peer: the camera is elsewhere, and whatever hid the world can go

    bool EndOnLastPieceEaten() const { return endOnLastPieceEaten; }

    // On the server
    void ServerRegisterPiece();
    void ServerReportPieceEaten();
    void ServerEndingStarted();
    void ServerEndGame(GameEnding ending);

    // For developers: as if a crew with these names had reached the ending. Listeners stage it, and answer true;
    // otherwise the end comes at once.
    void ServerDebugEnd(GameEnding ending, std::vector<std::string> fakeNames);
    static Event<GameEnding, bool&>& ServerOnDebugEnd();

    Step JoinStep() const override { return Events; }
    void SyncToClient(Connection& client) override; // for a client that joined just before the end

protected:
    void Awake() override;

private:
    void OnEndingChanged();
    void SendStats();
    Routine ServerCookedEnding();
    void RpcEndStats(std::vector<std::string> names, std::vector<int64_t> values);
    void RpcPlayCookedCutscene();
    void TargetMissed(Connection&, std::vector<std::string> names, std::vector<int64_t> values,
                      bool hasCutsceneBegun);
    Routine CookedCutsceneWhenBlack();
    void ClearPassOut();

    // Set in the scene
    Ref<IEndScreen> endUI;
    Ref<CinematicSequence> cookedCutscene;
    std::vector<Ref<GameObject>> crewPlaces; // where the cutscene shows the sleepers
    float passOutAfterLineSeconds = 0.25f, gasAfterLineStartSeconds = 0, cutsceneAfterPassOutSeconds = 1;
    bool endOnLastPieceEaten = false; // otherwise when the pieces come out of the oven

    Sync<GameEnding> _ending{this, &GameEndController::OnEndingChanged};
    RoutineHandle _cooked; // the cooked ending's last scene, on each peer

    // On the server
    int _registered = 0, _eaten = 0;
    bool _endingUnderway = false;
    std::optional<std::vector<std::string>> _debugNames;
    EndStatistics _stats;
    bool _hasCutsceneBegun = false;
};
