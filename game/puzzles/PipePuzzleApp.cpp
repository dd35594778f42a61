/*
 * Shows a board of pipes on every peer and lets the seated player turn its pieces. The server
 * deals into syncedTileData, and Build copies that to localTileData and makes a tile for each
 * cell. A click turns the local copy at once through Follow and then sends just the cell's index;
 * the server repeats the turn on its own board and decides whether the puzzle is solved. Other
 * peers animate the difference when the synced board changes.
 */
#include "game/puzzles/PipePuzzleApp.h"

#include "engine/objects/Peer.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ScreenMotion.h"
#include "game/puzzles/BoardCells.h"

#include <cmath>

DESCRIBE_RECORD(PipeTileUI::Look, pipe, water, color)
COMPONENT_CLASS(PipeTileUI) {
    FIELDS(pipeImage, waterImage, emptyColor, waterColor, rotateDuration, punchScale, punchDuration);
}
COMPONENT_CLASS(PipePuzzleApp) {
    FIELDS(tilePrefab, straight, curve, start, end, rotateSound);
    COMMAND(CmdRotateTile, AnyClient);
}

// The colour of the water is left to SetPowered, so Build has to refresh the power state
// afterwards.
void PipeTileUI::SetLook(const Look& look) {
    pipeImage->sprite = look.pipe;
    pipeImage->color = look.color;
    waterImage->sprite = look.water;
}

void PipeTileUI::SetPowered(bool powered) { waterImage->color = powered ? waterColor : emptyColor; }

void PipeTileUI::SetRotation(int turns, bool animate) {
    auto turn = [this](float angle) {
        // Keeps the angle that is visible right now, even in the middle of a tween, so that the
        // next turn can start from there. It is negated for the transform because positive
        // rotation about z is counterclockwise.
        _angle = std::fmod(angle, 360.0f);
        pipeImage->transform.SetLocalRotation(Quaternion::Euler({0, 0, -angle}));
    };
    float wanted = float(turns) * 90;
    if (!animate) return turn(wanted);
    ScreenMotion::Pulse(*this, 1 - punchScale, punchDuration);
    // From 270 to 0 this gives 90 rather than -270. If a second click comes at 45 on the way to
    // 90, 180 is wanted and 135 remain.
    float way = std::fmod(wanted - _angle + 360, 360.0f); // clockwise, even if it is still turning
    StartTween(gameObject, _angle, _angle + way, rotateDuration, turn, {.ease = Ease::OutQuad});
}

// On the server

void PipePuzzleApp::ApplyDifficulty() { gridWidth = gridHeight = DifficultyPick(4, 6, 8); }

void PipePuzzleApp::Deal() { syncedTileData = PipeBoard::Deal(gridWidth, gridHeight, Dice()); }

void PipePuzzleApp::CmdRotateTile(Connection& sender, int index) {
    // CanTurn also refuses indices beyond the board, so it has to come before Turn, which doesn't
    // check.
    if (!ServerAccepts(sender) || !syncedTileData->CanTurn(index)) return;
    PipeBoard board = syncedTileData;
    board.Turn(index);
    syncedTileData = board;
    if (board.IsSolved()) Solve();
}

// The screen

void PipePuzzleApp::Build() {
    // Has to come first, as the code below uses source, sink and cells as indices.
    syncedTileData->Check();
    localTileData = syncedTileData;
    tileUIs.clear();
    BoardCells cells = BoardCells::Square(*tilePrefab->gameObject.Get<RectTransform>()->Parent(),
                                          localTileData.width, localTileData.height);
    for (int i = 0; i < int(localTileData.pieces.size()); ++i) {
        PipePiece piece = localTileData.At(i);
        // Source and sink are recognised by their cell before the type is considered; an end would
        // otherwise get the look of a curve.
        const PipeTileUI::Look& look = i == localTileData.source           ? start
                                       : i == localTileData.sink           ? end
                                       : piece.type == PipePiece::Straight ? straight
                                                                           : curve;
        auto& tile = AddPiece(tilePrefab, i);
        cells.Place(*tile.gameObject.Get<RectTransform>(), i);
        tile.SetLook(look);
        tile.SetRotation(piece.turns, false);
        auto* button = tile.gameObject.Get<Button>();
        button->SetInteractable(localTileData.CanTurn(i));
        WhenClicked(button, [this, i] { OnTileClicked(i); });
        // A tile's position in this list is its cell, which Follow and RefreshPowerState rely on.
        tileUIs.emplace_back(tile);
    }
    RefreshPowerState();
}

void PipePuzzleApp::OnTileClicked(int index) {
    // The local board may be solved before the server's answer arrives, and further clicks must
    // not undo that.
    if (!CanMove() || localTileData.IsSolved()) return;
    PipeBoard board = localTileData;
    board.Turn(index);
    Follow(board);
    Send<&PipePuzzleApp::CmdRotateTile>(index);
}

// The seated player has seen each move already.
void PipePuzzleApp::OnSyncedTileDataChanged() {
    // A board of another size has no matching tiles, so it is left for Build.
    if (IsBuilt() && !IsLocalUser() && syncedTileData->pieces.size() == tileUIs.size())
        Follow(syncedTileData);
}

void PipePuzzleApp::Follow(const PipeBoard& board) {
    board.Check();
    // Compares with the old local board, which may therefore be replaced only after the loop.
    for (int i = 0; i < int(tileUIs.size()); ++i)
        if (board.pieces[size_t(i)] != localTileData.pieces[size_t(i)])
            tileUIs[size_t(i)]->SetRotation(board.At(i).turns, true);
    localTileData = board;
    PlayAppSound(rotateSound);
    RefreshPowerState();
}

void PipePuzzleApp::RefreshPowerState() {
    std::vector<bool> filled = localTileData.Filled();
    for (size_t i = 0; i < tileUIs.size(); ++i) tileUIs[i]->SetPowered(filled[i]);
    // The sink's entry is the same answer as IsSolved, without a second search.
    ShowSuccess(filled[size_t(localTileData.sink)]);
}
