// Pairs of cards, face down. They are shown once when somebody has sat down and signed in; after that, two can be
// turned at a time, and pairs stay up.
#pragma once

#include "game/puzzles/MemoryTileUI.h"
#include "game/puzzles/PuzzleApp.h"

class Random;

class MemoryGameApp : public PuzzleApp {
    COMPONENT(MemoryGameApp, PuzzleApp);

public:
    void CmdFlipTile(Connection& sender, int index);

    // The pictures' numbers, two of each, in any order.
    static std::vector<uint8_t> DealCards(Random& random, int cards, int pictures);

protected:
    void ApplyDifficulty() override;
    void Deal() override;
    void Build() override;
    void Update() override;

private:
    enum Face : uint8_t { Down, Up, Matched };

    // On the server.
    Routine TimePreview();
    Routine FlipBack();
    void SetFaces(std::initializer_list<int> cards, Face face);

    void OnTileClicked(int index);
    void OnPreviewActiveChanged();
    void OnSyncedFaceStateChanged(const std::vector<uint8_t>& old, const std::vector<uint8_t>& now);
    void OnWaitingForMismatchChanged();
    void ShowFace(int index, uint8_t face);
    Routine LocalPreview();
    void FlipColumn(int column, bool up);

    // Set by the template.
    Ref<MemoryTileUI> tilePrefab;
    Vector2 maxTileSize{160, 220};
    std::vector<std::shared_ptr<Sprite>> frontIcons;
    float mismatchDelay = 0.5f, previewStartDelay = 0.5f, previewColumnDelay = 0.2f,
          previewHoldDuration = 1.2f;
    Sound cardFlipSound, matchSound;

    int gridColumns = 4, gridRows = 4;

    Sync<bool> previewPending{this}; // the cards haven't been shown yet
    Sync<bool> previewActive{this, &MemoryGameApp::OnPreviewActiveChanged};
    Sync<std::vector<uint8_t>> syncedColorData{this}; // each card's picture
    Sync<std::vector<uint8_t>> syncedFaceState{this, &MemoryGameApp::OnSyncedFaceStateChanged};
    Sync<bool> waitingForMismatch{this, &MemoryGameApp::OnWaitingForMismatchChanged};

    int _firstFlip = -1, _secondFlip = -1; // the current try's cards, on the server
    RoutineHandle _previewTimer, _flipBack;

    std::vector<uint8_t> localFaceState; // as shown on this peer
    std::vector<Ref<MemoryTileUI>> tileUIs;
    RoutineHandle _localPreview;
};
