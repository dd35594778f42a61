// Pieces of pipe that turn when clicked. Solved when water from the source reaches the sink.
#pragma once

#include "game/puzzles/PipeBoard.h"
#include "game/puzzles/PuzzleApp.h"

class UiImage;
struct Sprite;

class PipeTileUI : public Component {
    COMPONENT(PipeTileUI, Component);

public:
    // An unturned piece: open at the top, and a curve also on the right.
    struct Look {
        std::shared_ptr<Sprite> pipe, water;
        Color color;
        RECORD(Look);
    };
    void SetLook(const Look& look);
    void SetPowered(bool powered);
    void SetRotation(int turns, bool animate);

private:
    // Set by the template.
    Ref<UiImage> pipeImage, waterImage; // waterImage is what is inside the pipe
    Color emptyColor, waterColor;
    float rotateDuration = 0.2f;
    float punchScale = 0.15f, punchDuration = 0.25f;

    float _angle = 0; // clockwise
};

class PipePuzzleApp : public PuzzleApp {
    COMPONENT(PipePuzzleApp, PuzzleApp);

public:
    void CmdRotateTile(Connection& sender, int index);

    const PipeBoard& Board() const { return localTileData; } // as shown on this peer

protected:
    void ApplyDifficulty() override;
    void Deal() override;
    void Build() override;

private:
    void OnTileClicked(int index);
    void OnSyncedTileDataChanged();
    void Follow(const PipeBoard& board);
    void RefreshPowerState();

    // Set by the template.
    Ref<PipeTileUI> tilePrefab;
    PipeTileUI::Look straight, curve, start, end;
    Sound rotateSound;

    int gridWidth = 5, gridHeight = 5;

    Sync<PipeBoard> syncedTileData{this, &PipePuzzleApp::OnSyncedTileDataChanged};

    PipeBoard localTileData;
    std::vector<Ref<PipeTileUI>> tileUIs;
};
