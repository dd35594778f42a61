/*
 * Draws a section on the server and turns the wheel on the peers until that section lies under the
 * flapper. ServerSpin picks by luck or by a guaranteed payout, keeps the section in a synced field
 * and sends RpcSpin, which starts both the display and the turn. Labels, target angle and
 * SectionAtFlapper share one convention, that section i spans the angles from i to i + 1 section
 * widths, so they must change together. Update swings the flapper from the wheel's current angle
 * alone.
 */
#include "game/arcade/prizes/PrizeWheel.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/DailyTaskManager.h"

#include <algorithm>

COMPONENT_CLASS(PrizeWheel) {
    FIELDS(wheelTransform, wheelAxis, sectionCount, sectionMultipliers, sectionLabelPrefab, fullSpins,
           spinDuration, spinEase, flapperTransform, flapperAxis, flapperImpulseMin, flapperImpulseMax,
           flapperCurve, springStiffness, springDamping, flapperAngleOffset, flapperTickSound, lossPreset,
           smallWinPreset, bigWinPreset, bigWinThreshold);
    RPC(RpcSpin);
}

const PrizeMachine::Words& PrizeWheel::GetWords() const {
    static constexpr Words words{"Reason_PrizeWheel_Bet", "Reason_PrizeWheel_Win",
                                 "PrizeWheel_NotEnoughFunds", "Wheel_Status_Spinning", "Wheel_Result_NoLuck"};
    return words;
}

const PrizeMachine::Lights& PrizeWheel::LightsFor(Outcome outcome) const {
    return outcome == Outcome::Loss       ? lossPreset
           : outcome == Outcome::SmallWin ? smallWinPreset
                                          : bigWinPreset;
}

void PrizeWheel::Awake() {
    Super::Awake();
    PopulateSectionLabels();
}

void PrizeWheel::PopulateSectionLabels() {
    if (!sectionLabelPrefab || !wheelTransform) return;
    for (int i = 0; i < sectionCount; ++i) {
        GameObject& label = Instantiate(*sectionLabelPrefab, &wheelTransform->transform);
        // The half puts the label in the middle of its section: with 24 sections of 15 degrees,
        // section 0 gets 7.5 and section 1 gets 22.5.
        label.transform.SetLocalRotation(
            Quaternion::AngleAxis((float(i) + 0.5f) * SectionWidth(), wheelAxis));
        if (auto* text = label.GetInChildren<UiText>(true)) text->text = fmt::format("{}X", MultiplierAt(i));
        label.SetActive(true);
    }
}

// The result

int PrizeWheel::MultiplierAt(int section) const {
    // A section without an entry in the list counts as a loss, so the list may be shorter than the
    // wheel.
    return section >= 0 && size_t(section) < sectionMultipliers.size() ? sectionMultipliers[size_t(section)]
                                                                       : 0;
}

int PrizeWheel::MaxMultiplier() const {
    int most = 0;
    for (int i = 0; i < sectionCount; ++i) most = std::max(most, MultiplierAt(i));
    return most;
}

// A further roll replaces the best only if it pays strictly more, so extra rolls can never make a
// result worse.
int PrizeWheel::RollSection(int extraRolls) const {
    Random& random = Dice();
    int best = random.Int(0, sectionCount);
    for (int i = 0; i < extraRolls; ++i)
        if (int other = random.Int(0, sectionCount); MultiplierAt(other) > MultiplierAt(best)) best = other;
    return best;
}

int PrizeWheel::ForcedSection(int bet, int leastPayout) const {
    // Starting from the maximum means that a payout beyond the wheel's reach falls back to its
    // best sections.
    int cheapest = MaxMultiplier();
    for (int i = 0; i < sectionCount; ++i)
        if (bet * MultiplierAt(i) >= leastPayout) cheapest = std::min(cheapest, MultiplierAt(i));
    // Several sections can share the cheapest multiplier, so one of them is drawn at random.
    std::vector<int> candidates;
    for (int i = 0; i < sectionCount; ++i)
        if (MultiplierAt(i) == cheapest) candidates.push_back(i);
    return candidates[size_t(Dice().Int(0, int(candidates.size())))];
}

int PrizeWheel::ServerSpin(int bet, int leastPayout, int extraRolls) {
    int section = leastPayout > 0 ? ForcedSection(bet, leastPayout) : RollSection(extraRolls);
    int multiplier = MultiplierAt(section);
    _lastResultSection = section;
    // The offset is rolled here and sent along, so that the peers stop at the same spot within the
    // section.
    Send<&PrizeWheel::RpcSpin>(section, bet * multiplier, multiplier, Dice().Float(-1, 1));
    return multiplier;
}

void PrizeWheel::ServerOnSpinEnded(uint64_t, int multiplier) {
    if (multiplier > 0) DailyTaskManager::ServerReport(WorkOrderVerb::WheelMultiplier, multiplier);
}

// The wheel

void PrizeWheel::RpcSpin(int section, int payout, int multiplier, float randomOffset) {
    // A multiplier of 1 only returns the bet but still shows as a small win. With the default
    // threshold of 5, a 2 is small and a 5 is big.
    ShowSpin(payout, multiplier < 1                 ? Outcome::Loss
                     : multiplier < bigWinThreshold ? Outcome::SmallWin
                                                    : Outcome::BigWin);
    SpinWheel(section, randomOffset);
}

void PrizeWheel::TurnWheel(float angle) {
    _currentWheelAngle = angle;
    if (wheelTransform) wheelTransform->transform.SetLocalRotation(Quaternion::AngleAxis(angle, wheelAxis));
}

void PrizeWheel::SnapToResult() {
    // Subtracts because the wheel's turn moves the section to the flapper: with the defaults,
    // section 13 gives 180 - 13.5 * 15 = -22.5, which SectionAtFlapper reads back as 202.5 / 15,
    // section 13.
    TurnWheel(flapperAngleOffset - (float(_lastResultSection) + 0.5f) * SectionWidth());
}

int PrizeWheel::SectionAtFlapper() const {
    return ToInt(Repeat(flapperAngleOffset - _currentWheelAngle, 360) / SectionWidth());
}

// Backwards, a few whole rounds and then on to the section, though seldom to its very middle.
void PrizeWheel::SpinWheel(int section, float randomOffset) {
    constexpr float OffsetShare = 0.3f; // of a section
    if (!wheelTransform) return;
    // With the offset between -1 and 1, the wheel stops between 0.2 and 0.8 of the section, clear
    // of its edges.
    float target = flapperAngleOffset - (float(section) + 0.5f - OffsetShare * randomOffset) * SectionWidth();
    // Repeat adds the part of a round still needed, so the end equals the target but for whole
    // rounds. From 0 to a target of -22.5 with two full spins, the way is 742.5 degrees.
    float way = float(fullSpins) * 360 + Repeat(_currentWheelAngle - target, 360);

    // A stop still pending from the last spin would freeze the flapper in the middle of this one.
    _flapperStop.Stop();
    CancelTweens(gameObject);
    CancelTweens(*wheelTransform);
    _flapperAngle = _flapperVelocity = 0;
    // No step is known yet, so the first frame doesn't count as passing a peg.
    _lastStep = -1;
    _flapperActive = true;
    StartTween(gameObject, 1.0f, 0.0f, spinDuration, [this](float speed) { _wheelSpeed = speed; });
    StartTween(*wheelTransform, _currentWheelAngle, _currentWheelAngle - way, spinDuration,
               [this](float angle) { TurnWheel(angle); },
               {.ease = spinEase, .done = [this] { _flapperStop = StartRoutine(StopFlapperAfterDelay()); }});
}

// The flapper: each peg kicks it, and a spring brings it back.

void PrizeWheel::Update() {
    if (!_flapperActive || !flapperTransform) return;
    // A changed section number means a peg has passed. A frame that skips several sections still
    // gives one kick and one tick.
    int step = ToInt(Repeat(_currentWheelAngle, 360) / SectionWidth());
    if (step != _lastStep && _lastStep != -1) {
        _flapperVelocity +=
            Lerp(flapperImpulseMin, flapperImpulseMax, Clamp01(flapperCurve.Evaluate(_wheelSpeed)));
        SoundFX::PlayAt(flapperTickSound, flapperTransform->transform.Position());
    }
    _lastStep = step;
    float deltaTime = Time::Delta();
    // The velocity is updated before the angle that uses it, which keeps the spring steadier than
    // the other order.
    _flapperVelocity += deltaTime * (-springStiffness * _flapperAngle - springDamping * _flapperVelocity);
    SwingFlapper(_flapperAngle + _flapperVelocity * deltaTime);
}

void PrizeWheel::SwingFlapper(float angle) {
    _flapperAngle = angle;
    if (flapperTransform)
        flapperTransform->transform.SetLocalRotation(Quaternion::AngleAxis(angle, flapperAxis));
}

Routine PrizeWheel::StopFlapperAfterDelay() {
    // Leaves the spring time to settle: with the default damping of 15, a swing shrinks by about
    // e^-7.5 in a second, so the jump to 0 is hardly seen.
    co_await Seconds{1};
    _flapperVelocity = 0;
    _flapperActive = false;
    SwingFlapper(0);
}
