// What all puzzles on computers share. The server deals a board into synchronised state, and every peer builds its
// screen from that. The seated player sees each move at once; the server makes it too, and the others follow the
// server.
//
//     class CoinApp : public PuzzleApp {
//         COMPONENT(CoinApp, PuzzleApp);
//         void CmdFlip(Connection& sender, int index); // if (!ServerAccepts(sender)) return; …; if (…) Solve();
//     protected:
//         void ApplyDifficulty() override; // sets the board's size
//         void Deal() override;
//         void Build() override;
//     };
//
// Its template is based on Prefabs/Puzzles/Puzzle.json. To test one at a desk, see PuzzleApp_test.cpp.
#pragma once

#include "engine/objects/GameObject.h"
#include "game/computer/ComputerApp.h"

class PuzzleApp : public ComputerApp {
    COMPONENT(PuzzleApp, ComputerApp);

public:
    void RegeneratePuzzle(); // for a button's onClick: a new board
    void CmdRegeneratePuzzle(Connection& sender);

protected:
    virtual void Deal() = 0;  // on the server: puts a new board into synchronised state
    virtual void Build() = 0; // on every peer: shows the server's board, without animation

    // Builds the screen again, after each deal and when this peer's player comes or goes.
    void Rebuild();
    bool IsBuilt() const { return _isBuilt; } // until then, change hooks have nothing to show
    void ShowSuccess(bool solved);            // can be called before the server has confirmed it

    // Whether this peer's player can move: not in a solved puzzle, nor while another board is on its way.
    bool CanMove() const { return _isBuilt && IsLocalUser() && !IsCompleted() && !_awaitsBoard; }

    // On the server.
    bool ServerAccepts(const Connection& sender) const {
        return IsSenderTheOccupant(sender) && !IsCompleted();
    }
    void Solve() { Complete(1); }
    void ServerShowBoard(); // makes every peer rebuild its screen

    // Sends a command that ends with ServerShowBoard. Until then no moves can be made, as they would be for the old
    // board.
    template <auto Command>
    void SendForBoard() {
        _awaitsBoard = IsLocalUser();
        Send<Command>();
    }

    // Adds an active copy of an element as its sibling, with the number in its name. All copies are removed when the
    // screen is rebuilt.
    template <std::derived_from<Component> T>
    T& AddPiece(const Ref<T>& original, int number) {
        return *AddPiece(original->gameObject, number).template Get<T>();
    }
    GameObject& AddPiece(const GameObject& original, int number);

    void OnServerStart() override;
    void OnClientStart() override;
    void OnLocalUserChanged(bool active) override;
    void OnOpen() override;
    void OnCompletedChanged() override;

private:
    void RpcRebuild();

    Ref<RectTransform> successPanel; // set by the template

    std::vector<Ref<GameObject>> _pieces;
    bool _isBuilt = false, _awaitsBoard = false;
};
