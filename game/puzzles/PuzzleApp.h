// What all puzzles on computers have in common. The server deals a board into synchronised state, and every peer
// builds its screen from that. Who sits there sees each move at once; the server makes it too, and the others
// follow the server.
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
// Its template starts from Prefabs/Puzzles/Puzzle.json. Tests play it at a desk: PuzzleApp_test.cpp.
#pragma once

#include "engine/objects/GameObject.h"
#include "game/computer/ComputerApp.h"

class PuzzleApp : public ComputerApp {
    COMPONENT(PuzzleApp, ComputerApp);

public:
    void RegeneratePuzzle(); // for a button's onClick: another board
    void CmdRegeneratePuzzle(Connection& sender);

protected:
    virtual void Deal() = 0;  // on the server, into synchronised state: a new board
    virtual void Build() = 0; // on every peer: the screen as the server has the board, without any motion

    // Builds the screen anew: after each deal, and when a player sits down.
    void Rebuild();
    bool IsBuilt() const { return _isBuilt; } // change hooks have nothing to show before
    void ShowSuccess(bool solved);            // also before the server has said so

    // Whether this peer's player may move: not in a solved puzzle, nor while another board is on its way.
    bool CanMove() const { return _isBuilt && IsLocalUser() && !IsCompleted() && !_awaitsBoard; }

    // On the server.
    bool ServerAccepts(const Connection& sender) const {
        return IsSenderTheOccupant(sender) && !IsCompleted();
    }
    void Solve() { Complete(1); }
    void ServerShowBoard(); // has every peer build its screen anew

    // Sends a command that ends with ServerShowBoard. Moves wait until then: they would belong to the old board.
    template <auto Command>
    void SendForBoard() {
        _awaitsBoard = IsLocalUser();
        Send<Command>();
    }

    // An active copy of an element, beside it, with the number in its name. All copies go when the screen is
    // built anew.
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
