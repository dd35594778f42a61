/*
 * Draws three symbols on the server and turns the reels on the peers until they show them.
 * ServerSpin takes a forced or a random result, stores it in three synced fields and sends
 * RpcSpin, which starts the display and one tween for each reel. The multiplier tables decide what
 * a result pays, and the forced draw and the jackpot test read the same tables, so a change in
 * content reaches them all. The sound of the turning reels follows the spinning state instead of
 * the message.
 */
#include "game/arcade/prizes/SlotMachine.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Tween.h"
#include "game/services/Achievements.h"

#include <algorithm>

COMPONENT_CLASS(SlotMachine) {
    FIELDS(wheelTransforms, symbolCount, wheelAxis, baseSpins, spinDuration, wheelStaggerDelay, spinCurve,
           threeMatchChance, twoMatchChance, threeMatchMultipliers, twoMatchMultipliers, spinLoopSound,
           wheelStopSound, wheelStopPitchRange, noMatchPreset, twoOfKindPreset, threeOfKindPreset);
    RPC(RpcSpin);
}

const PrizeMachine::Words& SlotMachine::GetWords() const {
    static constexpr Words words{"Reason_Slot_Bet", "Reason_Slot_Win", "Slot_NotEnoughFunds",
                                 "Slot_Status_Spinning", "Slot_Result_NoLuck"};
    return words;
}

const PrizeMachine::Lights& SlotMachine::LightsFor(Outcome outcome) const {
    return outcome == Outcome::Loss       ? noMatchPreset
           : outcome == Outcome::SmallWin ? twoOfKindPreset
                                          : threeOfKindPreset;
}

void SlotMachine::Awake() {
    Super::Awake();
    // An empty reference still gets an entry, so that rotations, angles and reels keep the same
    // indices.
    for (const auto& wheel : wheelTransforms)
        _wheelRestRotations.push_back(wheel ? wheel->transform.LocalRotation() : Quaternion());
    _wheelAngles.resize(wheelTransforms.size());
}

void SlotMachine::OnDestroy() {
    Super::OnDestroy();
    _spinLoop.Stop();
}

// What a result is worth

static int Entry(const std::vector<int>& table, int symbol) {
    // A symbol without an entry pays 1, which returns the bet.
    return symbol >= 0 && size_t(symbol) < table.size() ? table[size_t(symbol)] : 1;
}
int SlotMachine::TwoMultiplier(int symbol) const { return Entry(twoMatchMultipliers, symbol); }
int SlotMachine::ThreeMultiplier(int symbol) const { return Entry(threeMatchMultipliers, symbol); }

int SlotMachine::MultiplierOf(const Symbols& result) const {
    auto [a, b, c] = result;
    if (a == b && b == c) return ThreeMultiplier(a);
    // The equal symbols may stand in any two places: {2, 0, 2} is a pair of 2 and is found through
    // a == c, while {0, 3, 3} is left to the last line.
    if (a == b || a == c) return TwoMultiplier(a);
    return b == c ? TwoMultiplier(b) : 0;
}

int SlotMachine::MaxMultiplier() const {
    int most = 0;
    for (int symbol = 0; symbol < symbolCount; ++symbol)
        most = std::max({most, TwoMultiplier(symbol), ThreeMultiplier(symbol)});
    return most;
}

bool SlotMachine::IsJackpot(const Symbols& result) const {
    // If several symbols share the top multiplier, the first of them alone is the jackpot. With
    // the default table it is symbol 4, which pays 50.
    auto best = std::max_element(threeMatchMultipliers.begin(), threeMatchMultipliers.end());
    int symbol = int(best - threeMatchMultipliers.begin());
    return result == Symbols{symbol, symbol, symbol};
}

// Drawing one

SlotMachine::Symbols SlotMachine::PairOf(int symbol) const {
    Random& random = Dice();
    // Adding 1 to symbolCount - 1 and wrapping can't give the symbol itself: 3 + 4 wraps to 2 with
    // five symbols, for {3, 3, 2}.
    Symbols result{symbol, symbol, (symbol + random.Int(1, symbolCount)) % symbolCount};
    // Moves the odd symbol to any of the three places with equal chance; drawing 2 leaves it at
    // the end.
    std::swap(result[size_t(random.Int(0, 3))], result[2]);
    return result;
}

SlotMachine::Symbols SlotMachine::GenerateResults(int extraRolls) const {
    Random& random = Dice();
    float draw = random.Float(0, 1);
    // Low draws are the good ones, so luck keeps the lowest. With a chance of 0.1 for three of a
    // kind, one extra roll raises it to 1 - 0.9 * 0.9 = 0.19. Which symbol comes isn't affected.
    for (int i = 0; i < extraRolls; ++i) draw = Min(draw, random.Float(0, 1));
    int first = random.Int(0, symbolCount);
    if (draw < threeMatchChance) return {first, first, first};
    if (draw < threeMatchChance + twoMatchChance) return PairOf(first);
    // Starting the third at the first makes the loop draw at least once. It ends only if there are
    // three or more symbols.
    int second = (first + random.Int(1, symbolCount - 1)) % symbolCount, third = first;
    while (third == first || third == second) third = random.Int(0, symbolCount);
    return {first, second, third};
}

SlotMachine::Symbols SlotMachine::ForcedResults(int bet, int leastPayout) const {
    // If no multiplier is enough, the maximum stays and the best result is forced.
    int cheapest = MaxMultiplier();
    for (int symbol = 0; symbol < symbolCount; ++symbol)
        for (int multiplier : {TwoMultiplier(symbol), ThreeMultiplier(symbol)})
            if (bet * multiplier >= leastPayout) cheapest = std::min(cheapest, multiplier);
    // With the default tables, a bet of 100 and a least payout of 250 need a 3, which leaves a
    // pair of 4 and three of 0 to choose from.
    std::vector<Symbols> candidates;
    for (int symbol = 0; symbol < symbolCount; ++symbol) {
        if (TwoMultiplier(symbol) == cheapest) candidates.push_back(PairOf(symbol));
        if (ThreeMultiplier(symbol) == cheapest) candidates.push_back({symbol, symbol, symbol});
    }
    return candidates[size_t(Dice().Int(0, int(candidates.size())))];
}

int SlotMachine::ServerSpin(int bet, int leastPayout, int extraRolls) {
    Symbols result = leastPayout > 0 ? ForcedResults(bet, leastPayout) : GenerateResults(extraRolls);
    auto [a, b, c] = result;
    _lastResult0 = a, _lastResult1 = b, _lastResult2 = c;
    // A pair whose multiplier is 0 counts as no match, so the lights never show a win without a
    // payout for it.
    int multiplier = MultiplierOf(result), matches = a == b && b == c ? 3 : multiplier > 0 ? 2 : 0;
    Send<&SlotMachine::RpcSpin>(a, b, c, bet * multiplier, matches);
    return multiplier;
}

void SlotMachine::ServerOnSpinEnded(uint64_t player, int) {
    // Goes by the symbols and not by the multiplier, which a different result could share.
    if (IsJackpot(LastResult())) Achievements::ServerGrant(player, "JACKPOT");
}

// The reels

void SlotMachine::RpcSpin(int a, int b, int c, int payout, int matchCount) {
    // The outcome depends on the matches and not on the payout: three of a kind is a big win even
    // where it pays as little as a good pair.
    ShowSpin(payout, matchCount == 3 ? Outcome::BigWin : matchCount == 2 ? Outcome::SmallWin : Outcome::Loss);
    SpinWheel(0, a), SpinWheel(1, b), SpinWheel(2, c);
}

void SlotMachine::TurnWheel(size_t index, float angle) {
    // The turn is applied within the rest rotation, so reels that are mounted at an angle keep
    // their pose. Callers make sure that the reel exists.
    wheelTransforms[index]->transform.SetLocalRotation(_wheelRestRotations[index] *
                                                       Quaternion::AngleAxis(angle, wheelAxis));
}

// A few whole rounds, and then on to the symbol.
void SlotMachine::SpinWheel(size_t index, int landSymbol) {
    if (index >= wheelTransforms.size() || !wheelTransforms[index]) return;
    // With five symbols each takes 72 degrees, so symbol 3 rests at 216.
    float target = 360 / float(symbolCount) * float(landSymbol), from = _wheelAngles[index];
    // From 288 to 216 the second reel makes 4 rounds and 288 degrees more, 1728 in all, and ends
    // at 2016, which is 216 after five rounds.
    float way = float(int(index) + baseSpins) * 360 + Repeat(target - from, 360);
    CancelTweens(*wheelTransforms[index]);
    // Each reel runs longer than the one before. The third ends after spinDuration + 2 *
    // wheelStaggerDelay, which SpinSeconds must match.
    StartTween(*wheelTransforms[index], from, from + way, spinDuration + wheelStaggerDelay * float(index),
               [this, index](float angle) { TurnWheel(index, angle); },
               {.curve = spinCurve, .done = [this, index, target] {
                    // Stores the angle without its whole rounds, so it doesn't grow from spin to
                    // spin.
                    _wheelAngles[index] = target;
                    TurnWheel(index, target);
                    // Max avoids a division by 0 with a single reel. Three reels get 0, 0.5 and 1,
                    // so by default the pitch climbs from 0.9 over 1.05 to 1.2.
                    float share = float(index) / Max(float(wheelTransforms.size()) - 1, 1);
                    SoundFX::PlayAt(wheelStopSound, wheelTransforms[index]->transform.Position(),
                                    Lerp(wheelStopPitchRange.x, wheelStopPitchRange.y, share));
                }});
}

void SlotMachine::SnapToResult() {
    // A result has three symbols, so further reels are left alone.
    for (size_t i = 0; i < std::min<size_t>(wheelTransforms.size(), 3); ++i) {
        if (!wheelTransforms[i]) continue;
        _wheelAngles[i] = 360 / float(symbolCount) * float(LastResult()[i]);
        TurnWheel(i, _wheelAngles[i]);
    }
}

void SlotMachine::OnSpinningChanged() {
    Super::OnSpinningChanged();
    UpdateSpinLoop();
}

void SlotMachine::UpdateSpinLoop() {
    constexpr float FadeOut = 0.15f;
    // Does nothing if the sound already matches the state, so a repeated call can't start a second
    // loop.
    if (IsSpinning() == _spinLoop.IsPlaying()) return;
    if (IsSpinning()) {
        _spinLoop = SoundFX::PlayLoopAttached(spinLoopSound, transform);
    } else {
        _spinLoop.Stop(FadeOut);
        _spinLoop = {};
    }
}
