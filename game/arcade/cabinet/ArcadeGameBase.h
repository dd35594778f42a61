// An arcade cabinet with two stands, where a badge pays for each side. A press of the button makes a player ready; if
// the other stand is empty, a second press starts a game against the machine. While nobody is there, the machine plays
// against itself.
//
// The server runs the game, and every peer shows it from synchronised fields. A game overrides what happens in a frame:
//
//     class ArcadePongGame : public ArcadeGameBase {
//         void OnGameStart() override;
//         void OnGameUpdate(float dt) override; // until it calls EndGame
//         void ApplyVisuals() override;         // on every peer
//     };
//
//     ArcadeGameBase.cpp             countdown, play, the end
//     ArcadeGameBase_Idle.cpp        who plays, and who pays
//     ArcadeGameBase_HighScores.cpp  the table
//     ArcadeGameBase_Screen.cpp      picture and sound
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"
#include "engine/net/SyncList.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/SoundFX.h"
#include "game/daycycle/WorkOrderVerb.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/player/ReportPace.h"

class ArcadeCabinet;
class ArcadeJoystickStation;

struct ArcadeScoreEntry {
    std::string board; // the cabinet's gameNameKey
    uint64_t steamId = 0;
    std::string name;
    int value = 0;
    RECORD(ArcadeScoreEntry);
};
struct ArcadeSaveData {
    std::vector<ArcadeScoreEntry> entries;
    RECORD(ArcadeSaveData);
};

class ArcadeGameBase : public NetworkComponent {
    COMPONENT(ArcadeGameBase, NetworkComponent);

public:
    enum class Winner { Tie, Left, Right };
    enum class State : uint8_t { Idle, Countdown, Playing, GameOver };
    struct HighScoreRecord {
        uint64_t steamId = 0;
        std::string name;
        int value = 0; // games won, or the best score
        bool operator==(const HighScoreRecord&) const = default;
        RECORD(HighScoreRecord);
    };

    State GetState() const { return _state; }
    const SyncList<HighScoreRecord>& HighScores() const { return _highScores; }
    std::string Message() const { return LocalizedSyncedString::Localize(_message.Get()); }

    static ArcadeSaveData GetAllSaveData();
    static void LoadAllSaveData(const ArcadeSaveData* data); // null: empty tables
    static void DebugSetDummyScores(bool fill);              // for developers

protected:
    // Defined by each game
    virtual int ChampionBit() const { return -1; } // in the statistic of games won against another player
    virtual bool IsSinglePlayer() const { return false; }
    virtual int HighScore() const { return 0; }                   // of a game for one
    virtual const char* LeaderboardId() const { return nullptr; } // where its scores are published
    virtual const char* GetCountdownEndMessage() const { return ""; }
    virtual void OnGameStart() = 0; // on the server, like the next
    virtual void OnGameUpdate(float dt) = 0;
    virtual void OnGameOver() {}
    virtual void OnGameReset() {}
    virtual void GameUpdate(float /*dt*/) {} // on every peer, like the next
    virtual void ApplyVisuals() {}
    virtual void OnStateChanged(State /*before*/, State /*now*/) {} // snap to the current state

    // For the game, on the server
    void EndGame(Winner winner, std::string_view messageKey,
                 std::initializer_list<LocalizedSyncedString::Argument> arguments = {});
    void ServerReportArcadeScore(WorkOrderVerb verb, int score) const;
    void ServerGrantPlayers(std::string_view achievement) const;

    // One side of the cabinet, as its game sees it.
    struct Side {
        explicit Side(ArcadeGameBase* game) : human(game) {}
        Sync<bool> human; // somebody stood there when the game began; otherwise the machine plays
        Ref<ArcadeJoystickStation> station;
        bool ready = false;
        bool pressed = false; // its button went down in this frame
        float aiSkill = 1;
        uint64_t steamId = 0; // of whoever pays and is paid; 0: nobody
        std::string steamName;

        bool IsOccupied() const;
        bool IsOwn() const; // this peer's player is standing there
    };
    Side _left{this}, _right{this};
    bool HasGuest() const; // somebody at a stand, or at least a badge in its reader
    Side& SideOf(bool isLeft) { return isLeft ? _left : _right; }
    Side* LocalSide(); // the side of this peer's player, or null
    ReportPace _reports; // of what that player does
    // Whether the sender is the player on that side.
    bool IsPlayedBy(const Connection& sender, bool isLeft);

    static void Flash(const Ref<UiImage>& image, Color color, float seconds);
    bool IsAttractMode() const { return _attractActive; } // the machine plays against itself
    bool IsMuted() const { return _attractActive && !attractAudio; }
    Vector3 AudioPosition() const;

    void Awake() override;
    void OnServerReload() override;
    void OnClientStart() override;
    void OnClientStop() override;
    void Update() override;

private:
    // Who plays
    void UpdateIdle(float dt);
    void TellIdle(int occupied);
    bool HasSpectators() const;
    bool WantsGame(int occupied, bool confirmsSingle) const;
    bool CanAfford(const Side& side) const;
    LocalizedSyncedString::Argument Cost() const;
    void ResolveCredentials(Side& side) const;
    void BeginGame();
    void BeginAttractGame();
    void RollAiSkills();

    // The game
    void UpdateCountdown(float dt);
    void UpdatePlaying(float dt);
    void UpdateGameOver(float dt);
    bool CheckBadges(); // true when nobody is left
    void BackToIdle();
    void PayOut(Winner winner);
    void CreditChampion(Winner winner);

    // The table
    void RecordHighScores(Winner winner);
    void SetRecord(uint64_t steamId, const std::string& name, const std::function<int(int)>& next);
    void RefreshHighScores();
    std::string ShortName(const std::string& name) const;

    // Picture and sound
    void OnStateFieldChanged(const State& before, const State& now);
    void ShowTexts();
    void ShowPanels();
    void UpdatePlayMusic();
    void PlayResultSound() const;

    // Set in the scene.
    float countdownDuration = 3, resetDelay = 3;
    std::string gameNameKey = "Arcade_Name_Default"; // also the table's name in saved worlds
    int playCost = 0, winReward = 0, tieReward = 0;  // cents
    float attractStartDelay = 5, attractRange = 12;
    bool attractAudio = true;
    float aiSkillMin = 0.8f, aiSkillMax = 1.25f;
    int highScoreRows = 5, highScoreNameLength = 12;
    Sound playMusic;

    Ref<ArcadeCabinet> _cabinet;

    // Packed texts.
    Sync<std::string> _message{this, &ArcadeGameBase::ShowTexts},
        _idleStatus{this, &ArcadeGameBase::ShowTexts}, _leftStatus{this, &ArcadeGameBase::ShowTexts},
        _rightStatus{this, &ArcadeGameBase::ShowTexts};
    Sync<uint8_t> _result{this}; // for its sound: 0 for none, otherwise a Winner + 1
    Sync<bool> _attractActive{this};
    Sync<State> _state{this, &ArcadeGameBase::OnStateFieldChanged};
    SyncList<HighScoreRecord> _highScores{this, &ArcadeGameBase::RefreshHighScores};

    float _timer = 0; // of the countdown, then of the result
    float _messageTimer = 0, _emptyTime = 0;
    SoundHandle _music;
};
