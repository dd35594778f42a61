/*
 * Runs a game of pairs in which the server decides what lies face up and each peer keeps its own
 * copy for drawing. Deal shuffles the cards and marks a preview as pending; Update starts it once
 * the desk is occupied and signed in, and flips are refused until it is over. A click turns the
 * card locally and sends CmdFlipTile, which matches the pair or starts FlipBack. Synced changes
 * then bring the local faces into line.
 */
#include "game/puzzles/MemoryGameApp.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/Sprite.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ComputerStation.h"
#include "game/puzzles/BoardCells.h"

#include <algorithm>

COMPONENT_CLASS(MemoryGameApp) {
    FIELDS(tilePrefab, maxTileSize, frontIcons, mismatchDelay, previewStartDelay, previewColumnDelay,
           previewHoldDuration, cardFlipSound, matchSound);
    COMMAND(CmdFlipTile, AnyClient);
}

// On the server

void MemoryGameApp::ApplyDifficulty() {
    // The grids hold 6, 12 and 16 cards. The count must be even for the cards to pair up.
    gridColumns = DifficultyPick(3, 4, 4);
    gridRows = DifficultyPick(2, 3, 4);
}

std::vector<uint8_t> MemoryGameApp::DealCards(Random& random, int cards, int pictures) {
    std::vector<uint8_t> dealt;
    int first = random.Int(0, pictures);
    // Neighbours share a picture, and the numbers wrap around. With 6 cards, 10 pictures and first
    // at 8, this gives 8, 8, 9, 9, 0, 0 before the shuffle. Pictures stay on two cards only while
    // there are at least half as many pictures as cards.
    for (int i = 0; i < cards; ++i) dealt.push_back(uint8_t((first + i / 2) % pictures));
    Shuffle(dealt, random);
    return dealt;
}

void MemoryGameApp::Deal() {
    // A FlipBack left over from the last board would otherwise wake up on this one, with both flip
    // indices at -1.
    _flipBack.Stop();
    _firstFlip = _secondFlip = -1;
    waitingForMismatch = false;
    syncedColorData = DealCards(Dice(), gridColumns * gridRows, int(frontIcons.size()));
    syncedFaceState = std::vector<uint8_t>(syncedColorData->size(), Down);
    // An old timer would end the new board's preview too early.
    _previewTimer.Stop();
    previewActive = false;
    previewPending = true;
}

void MemoryGameApp::Update() {
    const ComputerStation* desk = OwnerStation();
    // Without a desk, the board counts as seen at once.
    bool isSeen = !desk || (desk->OccupantNetId() && desk->IsBadgeInserted());
    if (!IsServer() || !previewPending || !isSeen) return;
    previewPending = false;
    previewActive = true;
    _previewTimer = StartRoutine(TimePreview());
}

Routine MemoryGameApp::TimePreview() {
    // Must cover all of LocalPreview: a pause after each column going up, one fewer going down,
    // and the last card's turn. With 4 columns and the default delays that is 0.5 + 1.2 + 0.3 + 7
    // * 0.2 = 3.4 seconds.
    co_await Seconds{previewStartDelay + previewHoldDuration + tilePrefab->flipDuration +
                     previewColumnDelay * float(2 * gridColumns - 1)};
    previewActive = false;
}

void MemoryGameApp::CmdFlipTile(Connection& sender, int index) {
    if (!ServerAccepts(sender) || previewActive || previewPending || waitingForMismatch) return;
    // Only a card that is face down can be taken, so the same card can't be both halves of a pair.
    if (index < 0 || index >= int(syncedFaceState->size()) || syncedFaceState.Get()[size_t(index)] != Down)
        return;
    SetFaces({index}, Up);
    if (_firstFlip < 0) {
        _firstFlip = index;
        return;
    }
    _secondFlip = index;
    if (syncedColorData.Get()[size_t(_firstFlip)] != syncedColorData.Get()[size_t(_secondFlip)]) {
        _flipBack = StartRoutine(FlipBack());
        return;
    }
    SetFaces({_firstFlip, _secondFlip}, Matched);
    _firstFlip = _secondFlip = -1;
    if (std::ranges::all_of(syncedFaceState.Get(), [](uint8_t face) { return face == Matched; })) Solve();
}

Routine MemoryGameApp::FlipBack() {
    waitingForMismatch = true;
    co_await Seconds{mismatchDelay};
    SetFaces({_firstFlip, _secondFlip}, Down);
    _firstFlip = _secondFlip = -1;
    waitingForMismatch = false;
}

void MemoryGameApp::SetFaces(std::initializer_list<int> cards, Face face) {
    // Changes a copy and assigns it whole, so both cards of a pair change in one step.
    std::vector<uint8_t> faces = syncedFaceState;
    for (int card : cards) faces[size_t(card)] = face;
    syncedFaceState = faces;
}

// The screen

void MemoryGameApp::Build() {
    _localPreview.Stop();
    localFaceState = syncedFaceState;
    tileUIs.clear();
    auto& original = *tilePrefab->gameObject.Get<RectTransform>();
    BoardCells cells = BoardCells::Filling(*original.Parent(), gridColumns, gridRows);
    float aspect = original.size->x / original.size->y;
    // The widest card that fits both the cell and the size limit with its shape kept. For an
    // aspect of 0.75, a cell of 200 by 150 and a limit of 160 by 220, the widths are 200, 112.5,
    // 160 and 165, so the card is 112.5 by 150.
    float width = std::min({cells.cell.x, cells.cell.y * aspect, maxTileSize.x, maxTileSize.y * aspect});
    for (int i = 0; i < int(localFaceState.size()); ++i) {
        auto& card = AddPiece(tilePrefab, i);
        card.gameObject.Get<RectTransform>()->SetSize({width, width / aspect});
        card.gameObject.Get<RectTransform>()->SetAnchoredPosition(cells.Middle(i));
        card.SetFront(frontIcons[syncedColorData->at(size_t(i)) % frontIcons.size()]);
        card.Turn(localFaceState[size_t(i)] != Down, false);
        WhenClicked(card.gameObject.Get<Button>(), [this, i] { OnTileClicked(i); });
        tileUIs.emplace_back(card);
    }
    // A screen built in the middle of a preview plays it from the start.
    if (previewActive) _localPreview = StartRoutine(LocalPreview());
}

void MemoryGameApp::OnTileClicked(int index) {
    // This peer's own preview may end after the server's, so it is waited for as well.
    if (!CanMove() || previewActive || previewPending || waitingForMismatch || _localPreview.IsRunning())
        return;
    if (localFaceState[size_t(index)] != Down || tileUIs[size_t(index)]->IsAnimating()) return;
    ShowFace(index, Up);
    Send<&MemoryGameApp::CmdFlipTile>(index);
}

void MemoryGameApp::ShowFace(int index, uint8_t face) {
    localFaceState[size_t(index)] = face;
    // Going from Up to Matched needs no turn and makes no flip sound.
    if (tileUIs[size_t(index)]->IsFaceUp() == (face != Down)) return;
    tileUIs[size_t(index)]->Turn(face != Down);
    PlayAppSound(cardFlipSound);
}

// The seated player has seen their own moves already, so those cards are right.
void MemoryGameApp::OnSyncedFaceStateChanged(const std::vector<uint8_t>& old,
                                             const std::vector<uint8_t>& now) {
    if (!IsBuilt() || old.size() != now.size() || now.size() != tileUIs.size()) return;
    bool isMatch = false;
    for (int i = 0; i < int(now.size()); ++i) {
        // Unchanged cards are left alone, so a card the seated player has just turned isn't put
        // back by news of another one.
        if (old[size_t(i)] == now[size_t(i)]) continue;
        ShowFace(i, now[size_t(i)]);
        isMatch |= now[size_t(i)] == Matched;
    }
    if (isMatch) PlayAppSound(matchSound);
}

// A third card, turned before this peer was told to wait, doesn't stay longer than the other two.
void MemoryGameApp::OnWaitingForMismatchChanged() {
    if (!IsBuilt() || waitingForMismatch || syncedFaceState->size() != tileUIs.size()) return;
    for (int i = 0; i < int(tileUIs.size()); ++i) ShowFace(i, syncedFaceState.Get()[size_t(i)]);
}

void MemoryGameApp::OnPreviewActiveChanged() {
    // Build may have started the preview already; a second one would turn the cards twice.
    if (previewActive && IsBuilt() && !_localPreview.IsRunning())
        _localPreview = StartRoutine(LocalPreview());
}

Routine MemoryGameApp::LocalPreview() {
    co_await Seconds{previewStartDelay};
    for (bool up : {true, false}) {
        for (int column = 0; column < gridColumns; ++column) {
            FlipColumn(column, up);
            PlayAppSound(cardFlipSound);
            // There is no pause after the last column turns down, which TimePreview counts on.
            if (up || column + 1 < gridColumns) co_await Seconds{previewColumnDelay};
        }
        if (up) co_await Seconds{previewHoldDuration};
    }
}

void MemoryGameApp::FlipColumn(int column, bool up) {
    // Steps through one column of a board numbered row by row. The cards still count as Down in
    // localFaceState, since the preview changes only their looks.
    for (size_t i = size_t(column); i < tileUIs.size(); i += size_t(gridColumns))
        if (localFaceState[i] == Down) tileUIs[i]->Turn(up);
}
