#include "game/puzzles/SimonSaysApp.h"

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/computer/ScreenMotion.h"
#include "game/puzzles/BoardCells.h"
#include "game/puzzles/PressedTile.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

DESCRIBE_RECORD(SimonSaysApp::TileLook, color, sign)
COMPONENT_CLASS(SimonSaysTileUI) { FIELDS(idleFace, litFace, signs, punchScale, punchDuration); }
COMPONENT_CLASS(SimonSaysApp) {
    FIELDS(flashOnDuration, flashOffDuration, prePlaybackDelay, failResetDelay, initialDelay,
           postPlaybackDelay, roundTransitionDelay, inputIdleReplayDelay, tilePrefab, looks, failPanel,
           statusText, levelText, levelFormat, tileSound, tilePitches);
    COMMAND(CmdInputFlash, AnyClient);
    COMMAND(CmdCompleteRound, AnyClient);
    COMMAND(CmdFail, AnyClient);
    RPC(RpcInputFlash);
}

void SimonSaysTileUI::SetLook(Color color, const std::shared_ptr<Sprite>& sign) {
    litFace->color = color;
    idleFace->color = Lerp(color, Color(0, 0, 0), 0.6f);
    for (const Ref<UiImage>& each : signs) each->sprite = sign;
}

void SimonSaysTileUI::SetLit(bool lit) {
    if (lit) ScreenMotion::Pulse(*this, 1 - punchScale, punchDuration);
    litFace->gameObject.SetActive(lit);
}

// On the server

void SimonSaysApp::ApplyDifficulty() {
    patternLength = DifficultyPick(3, 4, 5);
    startingRound = DifficultyPick(1, 2, 3);
}

void SimonSaysApp::Deal() {
    Random& random = Dice();
    std::vector<uint8_t> pattern;
    for (int i = 0; i < patternLength; ++i) pattern.push_back(uint8_t(random.Int(0, int(looks.size()))));
    syncedPattern = pattern;
    _lastPresses.clear();
    syncedShuffleSeed = random.Int(0, INT32_MAX);
    syncedRound = startingRound;
    syncedFailed = false;
}

void SimonSaysApp::CmdInputFlash(Connection& sender, int color) {
    if (!ServerAccepts(sender)) return;
    if (int(_lastPresses.size()) == patternLength) _lastPresses.erase(_lastPresses.begin());
    _lastPresses.push_back(color);
    Send<&SimonSaysApp::RpcInputFlash>(color);
}

// Only the last presses count, as players who hesitate start over.
bool SimonSaysApp::ServerSawRound() const {
    auto round = std::span(syncedPattern.Get()).first(size_t(syncedRound));
    return _lastPresses.size() >= round.size() &&
           std::equal(round.rbegin(), round.rend(), _lastPresses.rbegin());
}

void SimonSaysApp::CmdCompleteRound(Connection& sender, int round) {
    if (!ServerAccepts(sender) || syncedFailed || round != syncedRound || !ServerSawRound()) return;
    _lastPresses.clear();
    if (round >= patternLength) return Solve();
    syncedShuffleSeed = Dice().Int(0, INT32_MAX);
    syncedRound = round + 1;
}

void SimonSaysApp::CmdFail(Connection& sender) {
    if (!ServerAccepts(sender) || syncedFailed) return;
    syncedFailed = true;
    StartRoutine(DealAgain());
}

Routine SimonSaysApp::DealAgain() {
    co_await Seconds{failResetDelay};
    if (!syncedFailed) co_return; // there is a new one already
    Deal();
    ServerShowBoard();
}

// The screen

void SimonSaysApp::Build() {
    tiles.clear();
    for (int i = 0; i < int(looks.size()); ++i) {
        auto& tile = AddPiece(tilePrefab, i);
        tile.SetLook(looks[size_t(i)].color, looks[size_t(i)].sign);
        tile.gameObject.Get<PressedTile>()->pressed.Add(this, [this, i] { OnTilePressed(i); });
        tiles.emplace_back(tile);
    }
    PlaceTiles();
    ShowRound();
    failPanel->SetActive(syncedFailed);
    if (IsCompleted() || syncedFailed)
        End(IsCompleted() ? Phase::Success : Phase::Failed);
    else
        Restart(initialDelay);
}

// On the hardest difficulty, they change places each round.
void SimonSaysApp::PlaceTiles() {
    int count = int(tiles.size()), columns = int(std::ceil(std::sqrt(float(count))));
    BoardCells cells = BoardCells::Square(*tilePrefab->gameObject.Get<RectTransform>()->Parent(), columns,
                                          (count + columns - 1) / columns);
    std::vector<int> order(tiles.size());
    std::iota(order.begin(), order.end(), 0);
    Random random(uint32_t(syncedShuffleSeed.Get()));
    if (Difficulty() > 2) Shuffle(order, random);
    for (int i = 0; i < count; ++i)
        cells.Place(*tiles[size_t(i)]->gameObject.Get<RectTransform>(), order[size_t(i)]);
}

void SimonSaysApp::SetPhase(Phase now) {
    phase = now;
    static constexpr const char* keys[] = {"Simon_Status_Playback", "Simon_Status_Input",
                                           "Simon_Status_Success", "Simon_Status_Failed"};
    if (statusText) statusText->text = LocalizationManager::Get(keys[int(now)]);
}

void SimonSaysApp::ShowRound() {
    if (levelText)
        levelText->text = FormatText(
            levelFormat, {int64_t(syncedRound) - startingRound + 1, patternLength - startingRound + 1});
}

void SimonSaysApp::Restart(float delay) {
    _playback.Stop();
    _playback = StartRoutine(Playback(delay));
}

Routine SimonSaysApp::Playback(float delay) {
    SetPhase(Phase::Playback);
    inputIndex = 0;
    co_await Seconds{delay + prePlaybackDelay};
    for (int step = 0; step < syncedRound; ++step) {
        if (step > 0) co_await Seconds{flashOffDuration};
        Flash(syncedPattern->at(size_t(step)));
        co_await Seconds{flashOnDuration};
        Light(-1);
    }
    co_await Seconds{postPlaybackDelay};
    SetPhase(Phase::Input);
    inputIdleTimer = inputIdleReplayDelay;
}

void SimonSaysApp::Update() {
    float passed = Time::Delta();
    if (inputFlashTimer > 0 && (inputFlashTimer -= passed) <= 0) Light(-1);
    if (phase == Phase::Input && (inputIdleTimer -= passed) <= 0) Restart(0); // probably forgotten
}

void SimonSaysApp::OnTilePressed(int color) {
    if (!CanMove() || phase != Phase::Input || inputIndex >= syncedRound) return;
    Flash(color);
    inputFlashTimer = flashOnDuration;
    Send<&SimonSaysApp::CmdInputFlash>(color);
    if (color != syncedPattern->at(size_t(inputIndex))) return Send<&SimonSaysApp::CmdFail>();
    inputIdleTimer = inputIdleReplayDelay;
    if (++inputIndex >= syncedRound) Send<&SimonSaysApp::CmdCompleteRound>(syncedRound.Get());
}

void SimonSaysApp::RpcInputFlash(int color) {
    if (IsLocalUser() || !IsBuilt()) return;
    Flash(color);
    inputFlashTimer = flashOnDuration;
    inputIdleTimer = inputIdleReplayDelay;
}

void SimonSaysApp::Light(int color) {
    inputFlashTimer = 0;
    for (int i = 0; i < int(tiles.size()); ++i) tiles[size_t(i)]->SetLit(i == color);
}

void SimonSaysApp::Flash(int color) {
    Light(color);
    PlayAppSound(tileSound, color >= 0 && color < int(tilePitches.size()) ? tilePitches[size_t(color)] : 1);
}

void SimonSaysApp::OnRoundChanged(int before, int now) {
    if (!IsBuilt() || int64_t(now) != int64_t(before) + 1) return;
    ShowRound();
    _playback.Stop();
    _playback = StartRoutine(NextRound());
}

Routine SimonSaysApp::NextRound() {
    SetPhase(Phase::Playback);
    co_await Seconds{roundTransitionDelay};
    PlaceTiles();
    co_await Playback(0);
}

void SimonSaysApp::OnFailedChanged() {
    if (!IsBuilt() || !syncedFailed) return;
    failPanel->SetActive(true);
    End(Phase::Failed);
    PlayAppSound(failSound);
}

void SimonSaysApp::OnCompletedChanged() {
    Super::OnCompletedChanged();
    if (IsBuilt() && IsCompleted()) End(Phase::Success);
}

void SimonSaysApp::End(Phase how) {
    _playback.Stop();
    SetPhase(how);
    Light(-1);
}
