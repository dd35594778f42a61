/*
 * Runs the lamp puzzle with the server's board as the real one, while the seated player's screen
 * runs ahead of it. A click presses a local copy, shows it at once and sends CmdToggle, and the
 * server repeats the same press on its own board. Other peers redraw when the synced board changes
 * and get the click sound by RPC. The board as dealt is kept apart, so a reset can go back to it.
 */
#include "game/puzzles/LightsOutApp.h"

#include "engine/objects/Peer.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ScreenMotion.h"
#include "game/puzzles/BoardCells.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(LightsOutTileUI) { FIELDS(onFace, offFace, punchScale, punchDuration); }
COMPONENT_CLASS(LightsOutApp) {
    FIELDS(tilePrefab, minMovesText, minMovesFormatKey, tileOnSound, tileOffSound);
    COMMAND(CmdToggle, AnyClient);
    COMMAND(CmdResetPuzzle, AnyClient);
    RPC(RpcPlayClickSound);
    OPERATION(ResetPuzzle);
}

void LightsOutTileUI::SetState(bool on, bool animate) {
    // Must come before the faces are switched, since the old state is read from onFace.
    if (animate && on != onFace->IsActiveSelf()) ScreenMotion::Pulse(*this, 1 + punchScale, punchDuration);
    onFace->SetActive(on);
    offFace->SetActive(!on);
}

// On the server

void LightsOutApp::ApplyDifficulty() {
    gridWidth = gridHeight = DifficultyPick(3, 4, 4);
    scrambleMoves = DifficultyPick(2, 3, 4);
}

void LightsOutApp::Deal() {
    LightsOutBoard board{gridWidth, gridHeight};
    board.Deal(Dice(), scrambleMoves);
    // This is the true minimum, because the board's Deal rejects boards that fewer presses would
    // solve.
    minMovesRequired = scrambleMoves;
    syncedCellData = board;
    syncedInitialData = board;
}

void LightsOutApp::CmdToggle(Connection& sender, int index) {
    LightsOutBoard board = syncedCellData;
    // The index comes from a client, so it is checked before Press uses it.
    if (!ServerAccepts(sender) || index < 0 || index >= int(board.cells.size())) return;
    board.Press(index);
    syncedCellData = board;
    Send<&LightsOutApp::RpcPlayClickSound>(board.cells[size_t(index)] == 1);
    if (board.IsSolved()) Solve();
}

void LightsOutApp::ResetPuzzle() { SendForBoard<&LightsOutApp::CmdResetPuzzle>(); }

void LightsOutApp::CmdResetPuzzle(Connection& sender) {
    if (!ServerAccepts(sender)) return;
    syncedCellData = syncedInitialData.Get();
    // New cell data alone would not change the seated player's lamps, as OnSyncedCellDataChanged
    // passes them over.
    ServerShowBoard();
}

// The screen

void LightsOutApp::Build() {
    // Throws if the cells don't fill the grid, before tiles are made from them.
    syncedCellData->Check();
    localCells = syncedCellData;
    tileUIs.clear();
    BoardCells cells = BoardCells::Square(*tilePrefab->gameObject.Get<RectTransform>()->Parent(),
                                          localCells.width, localCells.height);
    for (int i = 0; i < int(localCells.cells.size()); ++i) {
        auto& tile = AddPiece(tilePrefab, i);
        cells.Place(*tile.gameObject.Get<RectTransform>(), i);
        tile.SetState(localCells.cells[size_t(i)], false);
        WhenClicked(tile.gameObject.Get<Button>(), [this, i] { OnTileClicked(i); });
        tileUIs.emplace_back(tile);
    }
    OnMinMovesChanged();
}

void LightsOutApp::OnMinMovesChanged() {
    if (minMovesText)
        minMovesText->text = LocalizationManager::Get(minMovesFormatKey, {minMovesRequired.Get()});
}

void LightsOutApp::OnTileClicked(int index) {
    // A solved board takes no more presses, even before the server has confirmed it.
    if (!CanMove() || localCells.IsSolved()) return;
    LightsOutBoard board = localCells;
    board.Press(index);
    Show(board);
    PlayAppSound(board.cells[size_t(index)] ? tileOnSound : tileOffSound);
    Send<&LightsOutApp::CmdToggle>(index);
}

// The seated player has seen each move already.
void LightsOutApp::OnSyncedCellDataChanged() {
    if (IsBuilt() && !IsLocalUser() && syncedCellData->cells.size() == tileUIs.size()) Show(syncedCellData);
}

void LightsOutApp::RpcPlayClickSound(bool isOn) {
    if (!IsLocalUser()) PlayAppSound(isOn ? tileOnSound : tileOffSound);
}

void LightsOutApp::Show(const LightsOutBoard& board) {
    board.Check();
    localCells = board;
    for (size_t i = 0; i < tileUIs.size(); ++i) tileUIs[i]->SetState(board.cells[i], true);
    ShowSuccess(board.IsSolved());
}
