/*
 * Shows a sliding board and keeps it the same on all peers. A press by the seated player moves the
 * local copy at once and sends the cell to the server, which tests the move on its own board
 * before syncing it. The other peers take over the synced board. Both ways lead through Follow,
 * which starts a slide for each tile whose cell changed; Land then marks a tile that has reached
 * its target.
 */
#include "game/puzzles/SlidingPuzzleApp.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "game/computer/ScreenMotion.h"
#include "game/puzzles/PressedTile.h"

COMPONENT_CLASS(SlidingTileUI) { FIELDS(placedFace); }
COMPONENT_CLASS(SlidingPuzzleApp) {
    FIELDS(plainTile, coloredTiles, targetOutlines, tileSlideDuration, clickPunchScale, clickPunchDuration,
           landPulseScale, landPulseDuration, slideSound, matchSound);
    COMMAND(CmdSlideTile, AnyClient);
}

void SlidingTileUI::SetPlaced(bool placed) {
    // The template may leave this face unset.
    if (placedFace) placedFace->SetActive(placed);
}

// On the server

void SlidingPuzzleApp::ApplyDifficulty() {
    gridWidth = gridHeight = DifficultyPick(3, 4, 4);
    numColoredTiles = DifficultyPick(1, 2, 3);
}

void SlidingPuzzleApp::Deal() {
    // On a 4x4 board 7 fit: 7 tiles, 7 targets and the gap take 15 of the 16 cells.
    int fit = SlidingBoard::MostColored(gridWidth, gridHeight);
    if (numColoredTiles > fit) {
        LogError(
            "[{}] SlidingPuzzleApp: {}x{} grid can't fit {} colored tiles + targets + empty, clamping to {}",
            gameObject.name, gridWidth, gridHeight, numColoredTiles, fit);
        numColoredTiles = fit;
    }
    syncedGrid = SlidingBoard::Deal(gridWidth, gridHeight, numColoredTiles, Dice());
}

void SlidingPuzzleApp::CmdSlideTile(Connection& sender, int cell) {
    // CanSlide also refuses cells outside the board, so the client's number is checked before
    // Slide uses it as an index.
    if (!ServerAccepts(sender) || !syncedGrid->CanSlide(cell)) return;
    SlidingBoard board = syncedGrid;
    board.Slide(cell);
    syncedGrid = board;
    if (board.IsSolved()) Solve();
}

// The screen

BoardCells SlidingPuzzleApp::Cells() const {
    return BoardCells::Square(*plainTile->gameObject.Get<RectTransform>()->Parent(), localGrid.width,
                              localGrid.height);
}

void SlidingPuzzleApp::Build() {
    // Throws before tile numbers are used as indices below.
    syncedGrid->Check();
    localGrid = syncedGrid;
    // Indexed by tile number, not by cell; entry 0 stays empty because the gap has no piece.
    tileUIs.assign(localGrid.tiles.size(), {});
    BoardCells cells = Cells();
    size_t colored = localGrid.targets.size();
    for (int cell = 0; cell < int(localGrid.tiles.size()); ++cell) {
        int tile = localGrid.tiles[size_t(cell)];
        if (!tile) continue;
        // With 2 coloured tiles, tile 2 uses coloredTiles[1], and tile 3 is the first plain one.
        auto& piece = AddPiece(size_t(tile) <= colored ? coloredTiles.at(size_t(tile) - 1) : plainTile, tile);
        cells.Place(*piece.gameObject.Get<RectTransform>(), cell);
        piece.SetPlaced(localGrid.IsOnTarget(cell));
        // Remembers the tile rather than its cell, which changes with every move; OnTilePressed
        // looks up the current one.
        piece.gameObject.Get<PressedTile>()->pressed.Add(this, [this, tile] { OnTilePressed(tile); });
        tileUIs[size_t(tile)] = piece;
    }
    for (size_t i = 0; i < colored; ++i) // on top of them
        cells.Place(AddPiece(targetOutlines.at(i), int(i) + 1), localGrid.targets[i]);
}

void SlidingPuzzleApp::OnTilePressed(int tile) {
    int cell = localGrid.CellOf(tile);
    // Presses are dropped while a tile is still sliding, and also once the board is solved, before
    // the server has confirmed it.
    if (!CanMove() || _slide.IsRunning() || localGrid.IsSolved() || !localGrid.CanSlide(cell)) return;
    SlidingBoard board = localGrid;
    board.Slide(cell);
    Follow(board);
    Send<&SlidingPuzzleApp::CmdSlideTile>(cell);
}

// The seated player has seen each move already.
void SlidingPuzzleApp::OnSyncedGridChanged() {
    if (IsBuilt() && !IsLocalUser() && syncedGrid->tiles.size() == tileUIs.size()) Follow(syncedGrid);
}

void SlidingPuzzleApp::Follow(const SlidingBoard& board) {
    board.Check();
    // The new board has to be in place before the slides start, because Land compares with
    // localGrid.
    SlidingBoard old = std::exchange(localGrid, board);
    PlayAppSound(slideSound);
    // A move changes two cells, but the one left behind now holds 0 and is skipped, so just the
    // moved tile slides.
    for (int cell = 0; cell < int(board.tiles.size()); ++cell)
        if (int tile = board.tiles[size_t(cell)]; tile && tile != old.tiles[size_t(cell)]) Slide(tile, cell);
}

void SlidingPuzzleApp::Slide(int tile, int cell) {
    SlidingTileUI& piece = *tileUIs[size_t(tile)];
    // The tile loses its placed look as soon as it leaves; only Land can give it back.
    piece.SetPlaced(false);
    ScreenMotion::Pulse(piece, 1 - clickPunchScale, clickPunchDuration);
    auto& rect = *piece.gameObject.Get<RectTransform>();
    _slide = StartTween(piece.gameObject, rect.AnchoredPosition(), Cells().Middle(cell), tileSlideDuration,
                        [&rect](Vector2 place) { rect.SetAnchoredPosition(place); },
                        {.ease = Ease::OutBounce, .done = [this, tile, cell] { Land(tile, cell); }});
}

void SlidingPuzzleApp::Land(int tile, int cell) {
    // On a watching peer the next board can arrive during the slide, so the tile may have moved on
    // from this cell.
    if (localGrid.tiles[size_t(cell)] != tile || !localGrid.IsOnTarget(cell)) return;
    SlidingTileUI& piece = *tileUIs[size_t(tile)];
    piece.SetPlaced(true);
    PlayAppSound(matchSound);
    ScreenMotion::Pulse(piece, 1 + landPulseScale, landPulseDuration);
    // Asked here rather than in Follow, so that success shows only after the last tile has come to
    // rest.
    ShowSuccess(localGrid.IsSolved());
}
