// Tiles light up one after the other, each with its own tone, and then have to be pressed in the same order. Each
// round shows one more step of the same sequence; a mistake brings a new sequence.
#pragma once

#include "game/puzzles/PuzzleApp.h"

class Graphic;
class UiImage;
struct Sprite;

// One tile, with its two looks.
class SimonSaysTileUI : public Component {
    COMPONENT(SimonSaysTileUI, Component);

public:
    void SetLook(Color color, const std::shared_ptr<Sprite>& sign);
    void SetLit(bool lit);

private:
    Ref<Graphic> idleFace, litFace;
    std::vector<Ref<UiImage>> signs; // on both looks
    float punchScale = 0.15f, punchDuration = 0.3f;
};

class SimonSaysApp : public PuzzleApp {
    COMPONENT(SimonSaysApp, PuzzleApp);

public:
    void CmdInputFlash(Connection& sender, int color);
    void CmdCompleteRound(Connection& sender, int round);
    void CmdFail(Connection& sender);

    struct TileLook {
        Color color;
        std::shared_ptr<Sprite> sign; // for players who can't tell the colours apart
        RECORD(TileLook);
    };

protected:
    void ApplyDifficulty() override;
    void Deal() override;
    void Build() override;
    void Update() override;
    void OnCompletedChanged() override;
    void OnLanguageChanged() override { SetPhase(phase); }

private:
    enum class Phase { Playback, Input, Success, Failed };

    bool ServerSawRound() const;
    Routine DealAgain();
    void RpcInputFlash(int color);

    void SetPhase(Phase now);
    void ShowRound();
    void Restart(float delay); // replays the sequence after this time
    Routine Playback(float delay);
    Routine NextRound();
    void End(Phase how);
    void OnRoundChanged(int before, int now);
    void OnFailedChanged();
    void OnTilePressed(int color);
    void PlaceTiles();
    void Light(int color); // and no other; -1: none
    void Flash(int color);

    // Set by the template.
    float flashOnDuration = 0.5f, flashOffDuration = 0.2f, prePlaybackDelay = 0.6f, failResetDelay = 1;
    float initialDelay = 1, postPlaybackDelay = 0.5f, roundTransitionDelay = 0.8f, inputIdleReplayDelay = 10;
    Ref<SimonSaysTileUI> tilePrefab;
    std::vector<TileLook> looks; // one tile each
    Ref<GameObject> failPanel;
    Ref<UiText> statusText, levelText;
    std::string levelFormat = "{0}/{1}";
    Sound tileSound;
    std::vector<float> tilePitches{1, 1.122f, 1.26f, 1.498f, 1.682f, 1.888f}; // notes that go together

    int patternLength = 8, startingRound = 3;
    std::vector<int> _lastPresses; // on the server, since the round began

    Sync<std::vector<uint8_t>> syncedPattern{this};
    Sync<int> syncedShuffleSeed{this};
    Sync<int> syncedRound{this, &SimonSaysApp::OnRoundChanged}; // how many tiles to repeat
    Sync<bool> syncedFailed{this, &SimonSaysApp::OnFailedChanged};

    Phase phase = Phase::Playback;
    int inputIndex = 0; // which tile to press next
    float inputIdleTimer = 0, inputFlashTimer = 0;
    RoutineHandle _playback;
    std::vector<Ref<SimonSaysTileUI>> tiles; // by colour
};
