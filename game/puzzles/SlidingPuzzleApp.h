// Tiles around a gap: pressing one next to the gap slides it in. Solved when each coloured tile is on its mark.
#pragma once

#include "engine/objects/Tween.h"
#include "game/puzzles/BoardCells.h"
#include "game/puzzles/PuzzleApp.h"
#include "game/puzzles/SlidingBoard.h"

class SlidingTileUI : public Component {
    COMPONENT(SlidingTileUI, Component);

public:
    void SetPlaced(bool placed);

private:
    Ref<GameObject> placedFace; // shown while a coloured tile is on its mark
};

class SlidingPuzzleApp : public PuzzleApp {
    COMPONENT(SlidingPuzzleApp, PuzzleApp);

public:
    void CmdSlideTile(Connection& sender, int cell);

    const SlidingBoard& Board() const { return localGrid; } // as shown on this peer

protected:
    void ApplyDifficulty() override;
    void Deal() override;
    void Build() override;

private:
    void OnTilePressed(int tile);
    void OnSyncedGridChanged();
    void Follow(const SlidingBoard& board);
    void Slide(int tile, int cell);
    void Land(int tile, int cell);
    BoardCells Cells() const;

    // Set by the template.
    Ref<SlidingTileUI> plainTile;
    std::vector<Ref<SlidingTileUI>> coloredTiles;
    std::vector<Ref<RectTransform>> targetOutlines; // one for each coloured tile
    float tileSlideDuration = 0.35f;
    float clickPunchScale = 0.15f, clickPunchDuration = 0.2f;
    float landPulseScale = 0.2f, landPulseDuration = 0.3f;
    Sound slideSound, matchSound;

    int gridWidth = 4, gridHeight = 4, numColoredTiles = 1;

    Sync<SlidingBoard> syncedGrid{this, &SlidingPuzzleApp::OnSyncedGridChanged};

    SlidingBoard localGrid;
    std::vector<Ref<SlidingTileUI>> tileUIs; // by the tile's number
    Tween _slide;                            // one tile moves at a time
};
