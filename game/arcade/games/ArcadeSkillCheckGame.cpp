#include "game/arcade/games/ArcadeSkillCheckGame.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"

DESCRIBE_RECORD(ArcadeSkillCheckGame::DialView, slider, target, doubled, flash, countText)

COMPONENT_CLASS(ArcadeSkillCheckGame) {
    FIELDS(startingChecks, baseSpeed, maxSpeed, speedIncrease, baseTargetFill, minTargetFill,
           doubleTargetFillRatio, sliderHalfWidth, aiReactionFloor, aiReactionCeiling, flashDuration,
           flashRed, flashGreen, flashYellow, leftDial, rightDial, hitSound, doubleSound, missSound);
    COMMAND(CmdReport, AnyClient);
    RPC(RpcFlash);
}

// The dial

float ArcadeSkillCheckGame::TargetFill(int count) const {
    float share = Clamp01((float(count) - 1) / float(std::max(startingChecks - 1, 1)));
    return Lerp(minTargetFill, baseTargetFill, share);
}

float ArcadeSkillCheckGame::TargetStart(int round) const {
    return _targets.Empty() ? 0 : float(_targets[size_t(round) % _targets.Size()]) / 255 * 360;
}

// The part of the arc that the pointer reaches last counts twice.
ArcadeSkillCheckGame::Result ArcadeSkillCheckGame::Judge(int count, int round, float direction,
                                                         float angle) const {
    float arc = TargetFill(count) * 360, doubled = arc * doubleTargetFillRatio, start = TargetStart(round);
    float doubleStart = direction > 0 ? start + arc - doubled : start;
    auto isIn = [&](float from, float width) {
        return Abs(DeltaAngle(from + width / 2, angle)) <= width / 2 + sliderHalfWidth;
    };
    return isIn(doubleStart, doubled) ? Result::Double : isIn(start, arc) ? Result::Hit : Result::Miss;
}

// On the server

void ArcadeSkillCheckGame::OnGameStart() {
    Random& random = Dice();
    for (Dial* dial : {&_leftDial, &_rightDial}) {
        dial->count = startingChecks;
        dial->angle = 0, dial->round = 0, dial->direction = 1;
        dial->exactAngle = dial->reactionTimer = 0;
        dial->waits = dial->wasInTarget = false;
    }
    _aiReactionMin = aiReactionFloor, _aiReactionMax = aiReactionCeiling;
    _trackTimer = 0;
    _attempts = _hits = 0;
    _targets.Clear();
    float angle = random.Float(0, 360);
    for (int i = 0; i < 4 * startingChecks; ++i, angle = Repeat(angle + random.Float(45, 315), 360))
        _targets.Add(uint8_t(RoundToInt(angle / 360 * 255)));
}

void ArcadeSkillCheckGame::OnGameReset() {
    for (Dial* dial : {&_leftDial, &_rightDial}) dial->count = startingChecks, dial->angle = 0;
}

void ArcadeSkillCheckGame::OnGameUpdate(float dt) {
    for (Dial* dial : {&_leftDial, &_rightDial}) {
        dial->exactAngle = Repeat(dial->exactAngle + dial->direction * Speed(dial->round) * dt, 360);
        dial->angle = uint16_t(RoundToInt(dial->exactAngle / 360 * 65535));
    }
    if (!_left.human || !_right.human) AdaptAI(dt);
    for (bool isLeft : {true, false})
        if (!SideOf(isLeft).human) PlayAI(isLeft, dt);
    if (_leftDial.count <= 0)
        EndGame(Winner::Left, "Arcade_Result_LeftWins");
    else if (_rightDial.count <= 0)
        EndGame(Winner::Right, "Arcade_Result_RightWins");
}

// The better the player, the quicker the machine.
void ArcadeSkillCheckGame::AdaptAI(float dt) {
    if ((_trackTimer += dt) < 2 || _attempts < 1) return;
    _trackTimer = 0;
    float ease = 1 - Clamp01(float(_hits) / float(_attempts)) / 2;
    _aiReactionMin = aiReactionFloor * ease, _aiReactionMax = aiReactionCeiling * ease;
}

// It sees the pointer enter the arc and presses a little later, wherever the pointer is by then.
void ArcadeSkillCheckGame::PlayAI(bool isLeft, float dt) {
    Dial& dial = DialOf(isLeft);
    auto judge = [&] { return Judge(dial.count, dial.round, dial.direction, dial.exactAngle); };
    bool isInTarget = judge() != Result::Miss;
    if (isInTarget && !dial.wasInTarget && !dial.waits) {
        float slowness = 1.8f - 1.2f * Clamp01(SideOf(isLeft).aiSkill);
        dial.waits = true;
        dial.reactionTimer = Dice().Float(_aiReactionMin * slowness, _aiReactionMax * slowness);
    }
    if (dial.waits && (dial.reactionTimer -= dt) <= 0) {
        dial.waits = false;
        Count(isLeft, judge());
    }
    dial.wasInTarget = isInTarget;
}

void ArcadeSkillCheckGame::Count(bool isLeft, Result result) {
    Send<&ArcadeSkillCheckGame::RpcFlash>(isLeft, result);
    Dial &own = DialOf(isLeft), &other = DialOf(!isLeft);
    int most = 2 * startingChecks;
    if (result == Result::Miss) {
        own.count = std::min(own.count + 1, most);
        other.count = std::max(other.count - 1, 1); // players can only win by their own hits
        return;
    }
    int points = result == Result::Double ? 2 : 1;
    own.count = std::max(0, own.count - points);
    other.count = std::min(other.count + points, most);
    own.direction = -own.direction;
    if (own.count > 0) own.round = own.round + 1;
}

void ArcadeSkillCheckGame::CmdReport(Connection& sender, bool isLeft, Result result) {
    if (!IsPlayedBy(sender, isLeft) || result > Result::Double) return;
    ++_attempts;
    _hits += result != Result::Miss;
    Count(isLeft, result);
}

// On every peer

void ArcadeSkillCheckGame::OnStateChanged(State, State now) {
    for (Dial* dial : {&_leftDial, &_rightDial}) dial->turnsByItself = false;
    if (now == State::Countdown) _lastButton = true;
    if (now == State::Idle) _leftDial.shownAngle = _rightDial.shownAngle = 0;
}

void ArcadeSkillCheckGame::GameUpdate(float dt) {
    if (GetState() != State::Playing) return;
    const Side* own = LocalSide();
    for (bool isLeft : {true, false}) {
        Dial& dial = DialOf(isLeft);
        bool isOwn = own == &SideOf(isLeft), wasOwn = std::exchange(dial.turnsByItself, isOwn);
        if (isOwn && !wasOwn) {
            dial.shownAngle = float(dial.angle) / 65535 * 360;
            dial.ownRound = uint32_t(dial.round.Get()), dial.ownDirection = dial.direction;
        }
        if (isOwn)
            dial.shownAngle =
                Repeat(dial.shownAngle + dial.ownDirection * Speed(int(dial.ownRound)) * dt, 360);
        else
            dial.shownAngle = float(dial.angle) / 65535 * 360;
    }
    if (!own) return;
    bool button = own->station->ButtonPressed();
    if (button && !_lastButton) Press(own == &_left);
    _lastButton = button;
}

// What the player sees counts.
void ArcadeSkillCheckGame::Press(bool isLeft) {
    Dial& dial = DialOf(isLeft);
    Result result = Judge(dial.count, int(dial.ownRound), dial.ownDirection, dial.shownAngle);
    Show(isLeft, result);
    PlaySkillSound(result);
    if (result != Result::Miss) {
        ++dial.ownRound;
        dial.ownDirection = -dial.ownDirection;
    }
    Send<&ArcadeSkillCheckGame::CmdReport>(isLeft, result);
}

void ArcadeSkillCheckGame::RpcFlash(bool isLeft, Result result) {
    if (LocalSide() == &SideOf(isLeft)) return; // already seen and heard on the press
    PlaySkillSound(result);
    Show(isLeft, result);
}

void ArcadeSkillCheckGame::Show(bool isLeft, Result result) {
    Flash(ViewOf(isLeft).flash,
          result == Result::Double ? flashYellow
          : result == Result::Hit  ? flashGreen
                                   : flashRed,
          flashDuration);
}

void ArcadeSkillCheckGame::PlaySkillSound(Result result) const {
    if (IsMuted()) return;
    bool isPlainDouble = result == Result::Double && !doubleSound;
    SoundFX::PlayAt(result == Result::Miss                       ? missSound
                    : result == Result::Double && !isPlainDouble ? doubleSound
                                                                 : hitSound,
                    AudioPosition(), isPlainDouble ? 1.25f : 1);
}

void ArcadeSkillCheckGame::ApplyVisuals() {
    for (bool isLeft : {true, false}) {
        Dial& dial = DialOf(isLeft);
        const DialView& view = ViewOf(isLeft);
        int round = dial.turnsByItself ? int(dial.ownRound) : dial.round.Get();
        float direction = dial.turnsByItself ? dial.ownDirection : dial.direction.Get();
        float fill = TargetFill(dial.count), start = TargetStart(round);
        float doubled = fill * doubleTargetFillRatio;
        auto place = [](const Ref<UiImage>& image, float from, float share) {
            if (!image) return;
            image->fillAmount = share;
            image->transform.SetLocalRotation(Quaternion::Euler(0, 0, from));
        };
        bool isShown = GetState() != State::Idle;
        place(view.target, start, isShown ? fill : 0);
        place(view.doubled, direction > 0 ? start + (fill - doubled) * 360 : start, isShown ? doubled : 0);
        if (view.slider) view.slider->transform.SetLocalRotation(Quaternion::Euler(0, 0, dial.shownAngle));
        if (view.countText) view.countText->text = std::to_string(dial.count);
    }
}
