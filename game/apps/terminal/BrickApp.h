// A game for quiet hours. Its player's peer runs it, the others watch, and the server keeps the day's best scores.
#pragma once

#include "game/apps/terminal/BrickGame.h"
#include "game/apps/terminal/TerminalApp.h"

struct ScoreEntry {
    std::string name; // three letters
    int score = 0;
    RECORD(ScoreEntry);
};

class BrickApp : public TerminalApp {
    COMPONENT(BrickApp, TerminalApp);

public:
    bool ClaimsKey(Key key) const override;
    void CmdSnapshot(Connection& sender, uint8_t phase, float paddle, float ballX, float ballY,
                     uint64_t bricks, int score, uint8_t lives, uint8_t wave);
    void CmdClearPlaced(Connection& sender);
    void CmdSubmitScore(Connection& sender, int score);
    static std::string Initials(std::string_view name);

protected:
    Words GetWords() const override { return {"Brk_Terminal", "Brk_Boot_System", "Brk_Boot_Loading"}; }
    bool RedrawEveryFrame() const override { return true; }
    void Awake() override;
    void OnServerStart() override;
    void HandleInput() override;
    void Observe() override;
    void Render(bool cursor) override;
    void AddControls(std::vector<std::string>& into) const override;
    void OnLoggedIn() override { _game.Reset(); }
    void OnLoggedOut() override { _game.Reset(); }
    void ServerOnLogout() override;

private:
    void Play(int steer, bool confirms);
    void SendSnapshot();
    void DrawTitle(bool cursor);
    void DrawField();
    void DrawOver();

    std::vector<ScoreEntry> seededScores;
    int tableSize = 8;
    float overSeconds = 4, snapshotRate = 15;

    SyncList<ScoreEntry> _table{this}; // the best first
    Sync<uint8_t> _sPhase{this};
    Sync<float> _sPaddle{this}, _sBallX{this}, _sBallY{this};
    Sync<uint64_t> _sBricks{this};
    Sync<int> _sScore{this};
    Sync<uint8_t> _sLives{this}, _sWave{this};
    Sync<int> _sPlacedRank{this}; // of the last score; 0: not one of the best

    BrickGame _game;
    double _overUntil = 0, _nextSnapshot = 0;
};
