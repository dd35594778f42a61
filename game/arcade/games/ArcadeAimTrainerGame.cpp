#include "game/arcade/games/ArcadeAimTrainerGame.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"

#include <algorithm>

COMPONENT_CLASS(ArcadeAimTrainerGame) {
    FIELDS(gameDuration, waveInterval, waveMaxTargets, launchMinSpeed, launchMaxSpeed, launchAngleMin,
           launchAngleMax, gravity, targetRadius, spawnXMargin, cursorSpeed, aiMoveSpeed, aiReactionMin,
           aiReactionMax, aiAimJitter, aiShootDistance, aiShotCooldownMin, aiShotCooldownMax, aiMissChance,
           playArea, leftCrosshair, rightCrosshair, leftScoreText, rightScoreText, timerText, flashBackground,
           flashDuration, shotKick, targetPrefab, shootSound, hitSound);
    COMMAND(CmdUpdateCursor, AnyClient);
    COMMAND(CmdReportShot, AnyClient);
    COMMAND(CmdRequestTargets, AnyClient);
    RPC(RpcSpawnTarget);
    RPC(RpcDestroyTarget);
    RPC(RpcClearTargets);
    RPC(RpcOnShoot);
    TARGET(TargetSyncTarget);
}

void ArcadeAimTrainerGame::Awake() {
    Super::Awake();
    if (playArea) _field = playArea->Size();
    if (leftCrosshair) _restingCursors[0] = leftCrosshair->AnchoredPosition();
    if (rightCrosshair) _restingCursors[1] = rightCrosshair->AnchoredPosition();
    std::ranges::copy(_restingCursors, _cursors);
}

// Players who join mid-game ask for the targets in the air.
void ArcadeAimTrainerGame::OnClientStart() {
    Super::OnClientStart();
    if (GetState() == State::Playing && !IsServer()) Send<&ArcadeAimTrainerGame::CmdRequestTargets>();
}

// Targets

ArcadeAimTrainerGame::Target* ArcadeAimTrainerGame::Find(Targets& targets, uint8_t id) {
    auto found = std::ranges::find(targets, id, &Target::id);
    return found == targets.end() ? nullptr : &*found;
}

ArcadeAimTrainerGame::Target* ArcadeAimTrainerGame::Nearest(Targets& targets, Vector2 place,
                                                            float within) const {
    Target* nearest = nullptr;
    for (Target& target : targets)
        if (float distance = (target.place - place).Length();
            target.place.y >= -_field.y / 2 && distance <= within && (!nearest || distance < within)) {
            nearest = &target;
            within = distance;
        }
    return nearest;
}

void ArcadeAimTrainerGame::Move(Targets& targets, float dt, float below,
                                const std::function<void(const Target&)>& onGone) const {
    for (size_t i = targets.size(); i-- > 0;) {
        Target& target = targets[i];
        target.velocity.y -= gravity * dt;
        target.place += target.velocity * dt;
        if (target.velocity.y >= 0 || target.place.y >= -_field.y / 2 - below) continue;
        Target gone = target;
        targets.erase(targets.begin() + ptrdiff_t(i));
        onGone(gone);
    }
}

Vector2 ArcadeAimTrainerGame::Within(Vector2 place) const {
    constexpr float Edge = 8;
    Vector2 most = _field / 2 - Vector2(Edge, Edge);
    return {Clamp(place.x, -most.x, most.x), Clamp(place.y, -most.y, most.y)};
}

// On the server

void ArcadeAimTrainerGame::OnGameStart() {
    _leftScore = _rightScore = 0;
    _time = gameDuration;
    _targets.clear();
    _nextId = 0;
    _wave = 0;
    _waveTimer = waveInterval;
    for (bool isLeft : {true, false}) {
        CursorOf(isLeft) = _restingCursors[!isLeft];
        _shooters[!isLeft] = {};
    }
    Send<&ArcadeAimTrainerGame::RpcClearTargets>();
}

void ArcadeAimTrainerGame::OnGameOver() {
    while (!_targets.empty()) RemoveTarget(_targets.back().id);
}

void ArcadeAimTrainerGame::OnGameReset() {
    _leftScore = _rightScore = 0;
    _time = 0;
}

void ArcadeAimTrainerGame::OnGameUpdate(float dt) {
    _time = Max(0, _time - dt);
    if (_time <= 0)
        return _leftScore > _rightScore   ? EndGame(Winner::Left, "Arcade_Result_LeftWins")
               : _rightScore > _leftScore ? EndGame(Winner::Right, "Arcade_Result_RightWins")
                                          : EndGame(Winner::Tie, "Arcade_Result_Tie");
    if ((_waveTimer += dt) >= waveInterval) {
        _waveTimer -= waveInterval;
        ++_wave;
        LaunchWave();
    }
    constexpr float LateShots = 150; // players on slow lines still see a target here, and can hit it
    Move(_targets, dt, LateShots,
         [this](const Target& gone) { Send<&ArcadeAimTrainerGame::RpcDestroyTarget>(gone.id); });
    for (bool isLeft : {true, false})
        if (!SideOf(isLeft).human) PlayAI(isLeft, dt);
}

// Each target has its own stretch of the floor, and all lean toward the middle.
void ArcadeAimTrainerGame::LaunchWave() {
    Random& random = Dice();
    int count = std::max(1, std::min(random.Int(waveMaxTargets / 2, waveMaxTargets + 1), _wave));
    float half = _field.x / 2 - spawnXMargin, slot = 2 * half / float(count);
    float faster = (launchMaxSpeed - launchMinSpeed) / float(count),
          spread = (launchAngleMax - launchAngleMin) / 4;
    for (int i = 0; i < count; ++i) {
        float x = random.Float(-half + slot * float(i), -half + slot * float(i + 1));
        float speed =
            random.Float(launchMinSpeed + faster * float(i), launchMinSpeed + faster * float(i + 1));
        float lean = Lerp(launchAngleMax, launchAngleMin, (x + half) / (2 * half));
        float angle =
            Clamp(random.Float(lean - spread, lean + spread), launchAngleMin, launchAngleMax) * DegToRad;
        Target target{_nextId++, {x, -_field.y / 2}, Vector2(Cos(angle), Sin(angle)) * speed};
        _targets.push_back(target);
        Send<&ArcadeAimTrainerGame::RpcSpawnTarget>(target.id, target.place, target.velocity);
    }
}

void ArcadeAimTrainerGame::RemoveTarget(uint8_t id) {
    std::erase_if(_targets, [&](const Target& target) { return target.id == id; });
    Send<&ArcadeAimTrainerGame::RpcDestroyTarget>(id);
}

// Whoever hit it first on their own screen gets the point, even if the server hears of the other one before.
bool ArcadeAimTrainerGame::Hit(bool isLeft, uint8_t id, double at) {
    Sync<int>&own = isLeft ? _leftScore : _rightScore, &others = isLeft ? _rightScore : _leftScore;
    TargetHit& last = _hits[id];
    if (Find(_targets, id))
        RemoveTarget(id);
    else if (last.isLeft != isLeft && at < last.at)
        others = others - 1;
    else
        return false;
    own = own + 1;
    last = {isLeft, at};
    return true;
}

// It picks a target, thinks, goes there in one of eight directions, fires, and rests.
void ArcadeAimTrainerGame::PlayAI(bool isLeft, float dt) {
    Random& random = Dice();
    Shooter& shooter = _shooters[!isLeft];
    Sync<Vector2>& cursor = CursorOf(isLeft);
    if (shooter.cooldown > 0) {
        shooter.cooldown -= dt;
        return;
    }
    Target* target = shooter.hasTarget ? Find(_targets, shooter.target) : nullptr;
    if (!target) {
        target = Nearest(_targets, cursor, 1e9f);
        shooter.hasTarget = target;
        if (!target) return;
        shooter.target = target->id;
        shooter.reaction = random.Float(aiReactionMin, aiReactionMax);
        shooter.offset = random.InCircle() * aiAimJitter;
    }
    if (shooter.reaction > 0) {
        shooter.reaction -= dt;
        return;
    }
    float skill = Clamp01(SideOf(isLeft).aiSkill), step = aiMoveSpeed * (0.55f + 0.45f * skill) * dt;
    Vector2 way = target->place + shooter.offset - cursor.Get();
    float distance = way.Length();
    if (distance > 0.5f) {
        float eighth = float(RoundToInt(Atan2(way.y, way.x) / (Pi / 4))) * (Pi / 4);
        cursor = Within(cursor.Get() + Vector2(Cos(eighth), Sin(eighth)) * Min(step, distance));
    }
    if (distance > aiShootDistance) return;
    if (random.Value() < (1.8f - 1.3f * skill) * aiMissChance)
        Send<&ArcadeAimTrainerGame::RpcOnShoot>(isLeft, false);
    else
        Fire(isLeft, cursor);
    shooter.cooldown = random.Float(aiShotCooldownMin, aiShotCooldownMax);
    shooter.hasTarget = false;
}

void ArcadeAimTrainerGame::Fire(bool isLeft, Vector2 at) {
    const Target* hit = Nearest(_targets, at, targetRadius);
    Send<&ArcadeAimTrainerGame::RpcOnShoot>(isLeft, hit != nullptr);
    if (hit) Hit(isLeft, hit->id, Time::Now());
}

void ArcadeAimTrainerGame::CmdUpdateCursor(Connection& sender, bool isLeft, Vector2 place) {
    if (IsPlayedBy(sender, isLeft)) CursorOf(isLeft) = Within(place);
}

void ArcadeAimTrainerGame::CmdReportShot(Connection& sender, bool isLeft, int target) {
    if (!IsPlayedBy(sender, isLeft)) return;
    // Players on slow lines see each target late, and are heard late. But the others then lose time on targets that
    // are already gone, so this much of the delay makes up for it.
    constexpr double LongestDelay = 0.3, Share = 0.7;
    double at = Time::Now() - std::min(sender.RoundTrip(), LongestDelay) * Share;
    bool isHit = target >= 0 && target < 256 && Hit(isLeft, uint8_t(target), at);
    Send<&ArcadeAimTrainerGame::RpcOnShoot>(isLeft, isHit);
}

void ArcadeAimTrainerGame::CmdRequestTargets(Connection& sender) {
    if (GetState() != State::Playing) return;
    for (const Target& target : _targets)
        Send<&ArcadeAimTrainerGame::TargetSyncTarget>(sender, target.id, target.place, target.velocity);
}

// On every peer

void ArcadeAimTrainerGame::OnStateChanged(State, State now) {
    if (now == State::Idle) {
        _shownTargets.clear();
        std::ranges::copy(_restingCursors, _cursors);
    }
    if (now == State::Playing) _lastButton = LocalSide() && LocalSide()->station->ButtonPressed();
}

void ArcadeAimTrainerGame::GameUpdate(float dt) {
    for (float& kick : _kicks) kick = Max(0, kick - dt);
    if (GetState() != State::Playing) return;
    Move(_shownTargets, dt, 0, [](const Target&) {});
    const Side* own = LocalSide();
    for (bool isLeft : {true, false})
        if (own != &SideOf(isLeft)) _cursors[!isLeft] = CursorOf(isLeft);
    if (!own) return;

    constexpr float DeadZone = 0.1f;
    bool isLeft = own == &_left;
    Vector2 way(own->station->HorizontalInput(), own->station->VerticalInput());
    Vector2& cursor = _cursors[!isLeft];
    if (Abs(way.x) > DeadZone || Abs(way.y) > DeadZone)
        cursor = Within(cursor + way.Normalized() * (cursorSpeed * dt));
    if (_reports.IsDue()) Send<&ArcadeAimTrainerGame::CmdUpdateCursor>(isLeft, cursor);
    bool button = own->station->ButtonPressed();
    if (button && !_lastButton) Shoot(isLeft);
    _lastButton = button;
}

void ArcadeAimTrainerGame::Shoot(bool isLeft) {
    const Target* hit = Nearest(_shownTargets, _cursors[!isLeft], targetRadius);
    int id = hit ? hit->id : -1;
    ShowShot(isLeft, hit);
    if (hit) std::erase_if(_shownTargets, [&](const Target& target) { return target.id == id; });
    Send<&ArcadeAimTrainerGame::CmdReportShot>(isLeft, id);
}

void ArcadeAimTrainerGame::ShowShot(bool isLeft, bool isHit) {
    if (flashBackground)
        flashBackground->gameObject.Get<RectTransform>()->SetAnchoredPosition(_cursors[!isLeft]);
    Flash(flashBackground, {1, 1, 1, 0.25f}, flashDuration);
    _kicks[!isLeft] = 0.15f;
    if (IsMuted()) return;
    SoundFX::PlayAt(shootSound, AudioPosition());
    if (isHit) SoundFX::PlayAt(hitSound, AudioPosition());
}

void ArcadeAimTrainerGame::RpcOnShoot(bool isLeft, bool isHit) {
    if (LocalSide() != &SideOf(isLeft)) ShowShot(isLeft, isHit); // otherwise it was shown at once
}

void ArcadeAimTrainerGame::RpcSpawnTarget(uint8_t id, Vector2 place, Vector2 velocity) {
    RpcDestroyTarget(id); // numbers are unique, whatever a host says
    _shownTargets.push_back({id, place, velocity});
}

void ArcadeAimTrainerGame::TargetSyncTarget(Connection&, uint8_t id, Vector2 place, Vector2 velocity) {
    if (!Find(_shownTargets, id)) _shownTargets.push_back({id, place, velocity});
}

void ArcadeAimTrainerGame::RpcDestroyTarget(uint8_t id) {
    std::erase_if(_shownTargets, [&](const Target& target) { return target.id == id; });
}

void ArcadeAimTrainerGame::ApplyVisuals() {
    for (bool isLeft : {true, false}) {
        const Ref<RectTransform>& crosshair = isLeft ? leftCrosshair : rightCrosshair;
        if (!crosshair) continue;
        crosshair->SetAnchoredPosition(_cursors[!isLeft]);
        crosshair->transform.SetLocalScale(Vector3::One() * (_kicks[!isLeft] > 0 ? shotKick : 1));
    }
    _pieces.Begin();
    if (targetPrefab && playArea)
        for (const Target& target : _shownTargets)
            _pieces.Add(*targetPrefab, playArea->gameObject).SetAnchoredPosition(target.place);
    _pieces.End();
    bool runs = GetState() == State::Playing || GetState() == State::Countdown;
    if (timerText) timerText->text = runs ? std::to_string(CeilToInt(_time)) : "";
    if (leftScoreText) leftScoreText->text = std::to_string(_leftScore);
    if (rightScoreText) rightScoreText->text = std::to_string(_rightScore);
}
