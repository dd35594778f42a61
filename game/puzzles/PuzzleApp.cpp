#include "game/puzzles/PuzzleApp.h"

#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ScreenMotion.h"

#include <stdexcept>

COMPONENT_CLASS(PuzzleApp) {
    FIELDS(successPanel);
    COMMAND(CmdRegeneratePuzzle, AnyClient);
    RPC(RpcRebuild);
    OPERATION(RegeneratePuzzle);
}

// Dealing

void PuzzleApp::OnServerStart() {
    ApplyDifficulty();
    Deal();
}

void PuzzleApp::OnOpen() {
    Deal();
    ServerShowBoard();
}

void PuzzleApp::RegeneratePuzzle() { SendForBoard<&PuzzleApp::CmdRegeneratePuzzle>(); }

void PuzzleApp::CmdRegeneratePuzzle(Connection& sender) {
    if (!ServerAccepts(sender)) return;
    Deal();
    ServerShowBoard();
}

void PuzzleApp::ServerShowBoard() { Send<&PuzzleApp::RpcRebuild>(); }

// The screen

void PuzzleApp::OnClientStart() {
    Super::OnClientStart();
    Rebuild();
}

void PuzzleApp::RpcRebuild() {
    _awaitsBoard = false;
    Rebuild();
}

// Those who leave can have made moves that the server never accepted, as somebody else was here first.
void PuzzleApp::OnLocalUserChanged(bool) {
    _awaitsBoard = false;
    if (_isBuilt) Rebuild();
}

void PuzzleApp::Rebuild() {
    for (const Ref<GameObject>& piece : std::exchange(_pieces, {})) {
        if (!piece) continue;
        piece->SetActive(false);
        Destroy(*piece);
    }
    _isBuilt = false;
    Build();
    ShowSuccess(IsCompleted());
    _isBuilt = true;
}

GameObject& PuzzleApp::AddPiece(const GameObject& original, int number) {
    constexpr size_t MaxPieces = 1000; // far more than any board has, but a host could send anything
    if (_pieces.size() == MaxPieces) throw std::length_error("a puzzle with too many pieces");
    GameObject& piece = Instantiate(original, original.transform.Parent());
    piece.name = original.name + " " + std::to_string(number);
    piece.SetActive(true);
    _pieces.emplace_back(piece);
    return piece;
}

void PuzzleApp::OnCompletedChanged() {
    Super::OnCompletedChanged();
    if (_isBuilt) ShowSuccess(IsCompleted());
}

void PuzzleApp::ShowSuccess(bool solved) {
    if (!successPanel || successPanel->gameObject.IsActiveSelf() == solved) return;
    successPanel->gameObject.SetActive(solved);
    if (solved && _isBuilt) ScreenMotion::Pulse(*successPanel);
}
