#include "game/tools/SwingItem.h"

#include "engine/effects/CameraShaker.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/deposits/FreedDeposit.h"
#include "game/effects/HitEffectsManager.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/terrain/DugLayers.h"
#include "game/tools/ToolStrike.h"

DESCRIBE_RECORD(SwingItem::SwingPose, position, rotation)
DESCRIBE_RECORD(SwingItem::Impact, timeScale, duration, magnitude, roughness, fadeIn, fadeOut)
COMPONENT_CLASS(SwingItem) {
    FIELDS(startA, startB, endA, endB, swingDuration, cooldown, altCooldown, swingCurve, hitRange, hitRadius,
           hitAtCurveValue, impact, altImpact, hitProfiles, altHitProfiles, swingSound, hitPitchRange,
           hasAltSwing);
    COMMAND(CmdSwing);
    COMMAND(CmdEndSwing);
    COMMAND(CmdTuneHit);
    COMMAND(CmdImpactEffects);
    RPC(RpcTuneHit, ExcludeOwner);
    RPC(RpcImpactEffects, ExcludeOwner);
}

// For blows that the others are shown. Nobody needs to see all of those that a silent line has held up.
struct ShownTime : ClientHands::WorkTime {
    ShownTime() : WorkTime(5) {}
};
static PeerLocal<ShownTime> s_blows;

void SwingItem::Awake() {
    Super::Awake();
    _restOffset = holdOffset;
    _restRotation = holdRotation;
    if (swingCurve.keys.empty()) // lifted, held for a moment, and down
        swingCurve.keys = {{0, 0, 0, 5}, {0.22f, 0.42f, 0.4f, 0.4f}, {0.38f, 1, 6, 0}, {1, 0, -1.5f, 0}};
}

bool SwingItem::IsSwinging() const { return IsOwner() ? _swinging : isSwinging.Get(); }
bool SwingItem::IsAltSwing() const { return IsOwner() ? _alt : isAltSwing.Get(); }
bool SwingItem::StrikesAs(SwingToolKind kind) const {
    return StrikeKind(false) == kind || (hasAltSwing && StrikeKind(true) == kind);
}
float SwingItem::BlowTime() const {
    constexpr int Steps = 100;
    for (int i = 1; i <= Steps; ++i)
        if (float share = float(i) / Steps; swingCurve.Evaluate(share) >= hitAtCurveValue)
            return share * swingDuration;
    return Never;
}

// Ahead of the blow by as much as the tool lags behind the hand, so that both arrive together.
float SwingItem::PoseValue() const {
    constexpr float Lag = 0.05f;
    return swingCurve.Evaluate(Clamp01((_time + Min(_time, Lag)) / swingDuration));
}

bool SwingItem::TryGetHitWithin(float range, RaycastHit& hit) const {
    return ToolStrike::TryGetAimHit(*this, hitRadius, range, hit);
}

bool SwingItem::WorksWithin(float range) const {
    RaycastHit hit;
    return TryGetHitWithin(range, hit) && WouldAffect(hit);
}

bool SwingItem::HasActionTarget() const { return IsOwner() && holder && WorksWithin(hitRange); }
bool SwingItem::IsAStepShort() const { return WorksWithin(hitRange + ToolStrike::AStep); }

// Starting and ending a swing

// Players who look to one side swing from there.
static float DrawBlend(float lookBias) {
    float centre = (Clamp(lookBias, -1.0f, 1.0f) + 1) / 2;
    return Dice().Float(Clamp01(centre - 0.35f), Clamp01(centre + 0.35f));
}

// Clicking shortly before the tool is ready again means the next blow.
void SwingItem::Press(bool alt) {
    constexpr float Early = 0.4f;
    _pressLeft = Early;
    _pressedAlt = alt;
    Begin(alt);
}

void SwingItem::Begin(bool alt) {
    if (!IsOwner() || IsSwinging() || _cooldownLeft > 0 || (alt && !hasAltSwing)) return;
    _pressLeft = 0;
    _swinging = true;
    _alt = alt;
    _quarry = ToolStrike::FindQuarry(*this, hitRange);
    if (_quarry && WorksWithin(hitRange)) _quarry = nullptr; // players who can work mean their work
    StartSwing(alt, DrawBlend(_lookBias));
    Send<&SwingItem::CmdSwing>(_lookBias, alt);
}

void SwingItem::CmdSwing(float lookBias, bool alt) {
    if (!holder || isSwinging) return;
    syncedBlend = DrawBlend(lookBias);
    isAltSwing = alt;
    isSwinging = true;
}

void SwingItem::StartSwing(bool alt, float blend) {
    EndImpact();
    _time = 0;
    _blowAt = BlowTime();
    auto between = [&](const SwingPose& a, const SwingPose& b) -> ItemPose {
        return {Lerp(a.position, b.position, blend),
                Slerp(Quaternion::Euler(a.rotation), Quaternion::Euler(b.rotation), blend)};
    };
    _start = between(startA, startB);
    _end = between(endA, endB);
    OnSwingStart(alt);
}

void SwingItem::OnSwingStart(bool) { SoundFX::PlayAt(swingSound, transform.Position()); }

void SwingItem::EndOwnSwing() {
    bool alt = std::exchange(_alt, false);
    _swinging = false;
    _cooldownLeft = (alt ? altCooldown : cooldown) * PillCooldownScale();
    OnSwingEnd(alt);
    Send<&SwingItem::CmdEndSwing>();
}

float SwingItem::PillCooldownScale() const {
    const Player* player = holder ? holder->GetPlayer() : nullptr;
    return player ? player->GetPillEffects()->SwingCooldownMultiplier() : 1;
}

float SwingItem::SecondsPerUse() const {
    return swingDuration + Min(cooldown, altCooldown) * PillCooldownScale();
}

void SwingItem::CmdEndSwing() { isSwinging = isAltSwing = false; }

void SwingItem::OnSwingStateChanged(bool, bool now) {
    if (IsOwner()) return;
    now ? StartSwing(isAltSwing, syncedBlend) : OnSwingEnd(isAltSwing);
}

void SwingItem::OnPocket() {
    _pressLeft = 0;
    if (!IsOwner() || !_swinging) return;
    float rest = Max(0, swingDuration - _time);
    EndOwnSwing();
    _cooldownLeft += rest;
}

void SwingItem::OnDrop() {
    _swinging = _alt = false;
    _pressLeft = 0;
    if (IsServer()) CmdEndSwing();
}

void SwingItem::Update() {
    float time = Time::Delta();
    _cooldownLeft = Max(0, _cooldownLeft - time);
    _recoilTime += time;
    _impactLeft > time ? void(_impactLeft -= time) : EndImpact();
    if (_pressLeft > 0) Begin(_pressedAlt);
    _pressLeft = Max(0, _pressLeft - time);
    if (!IsSwinging()) return;
    _time += _impactLeft > 0 ? time * _impactTimeScale : time;
    if (!IsOwner()) return;

    // Even if no frame shows that moment.
    if (_time >= _blowAt) {
        _blowAt = Never;
        UseHitDetection() ? Strike() : OnSwingPeak();
    }
    if (_time >= swingDuration) EndOwnSwing();
}

// The blow

// A blow comes a moment after the click. A fast creature has moved on by then, and is hit all the same.
bool SwingItem::TryHitQuarry(RaycastHit& hit) const {
    constexpr float RunsOn = 1;
    return _quarry && ToolStrike::TryHitQuarry(*this, *_quarry, hitRange + RunsOn, hit);
}

void SwingItem::Strike() {
    RaycastHit hit;
    if (!TryHitQuarry(hit) && !TryGetSwingHit(hit)) return FallShort();
    const FreedDeposit* deposit = ToolStrike::ReactToContact(hit, StrikeKind(_alt));
    bool showsItself = deposit && deposit->OwnsHitEffects();
    SwingOutcome outcome = _alt ? OnAltSwingHit(hit) : OnSwingHit(hit);
    if (outcome == SwingOutcome::None) return;
    if (showsItself)
        NoteWork(); // only blows break it
    else
        ShowImpact(hit.point, hit.normal, ToolStrike::ResolveImpactSurface(hit, outcome));
    if (outcome != SwingOutcome::Effective) return;
    RaiseLocalEffectiveUse(_alt, hit.point);
    if (Durability() == 1) OnLastStrike();
    UseDurability(1);
}

Tips::Tip SwingItem::WhyMissed() const { return holder ? holder->Aim().WhyNotByHand() : Tips::Tip{}; }

// Players who are too far away are told so, and so are those who strike at things lying around.
void SwingItem::FallShort() {
    const Camera* eye = Camera::Viewer();
    RaycastHit beyond;
    bool isAtCreature =
        TryGetHitWithin(hitRange + ToolStrike::AStep, beyond) && ToolStrike::CreatureAt(beyond);
    if (!eye || !(isAtCreature || IsAStepShort())) {
        if (Tips::Tip why = WhyMissed()) Tips::Explain(why);
        return;
    }
    ShowImpact(eye->transform.Position() + eye->transform.Forward() * hitRange, -eye->transform.Forward(),
               {SurfaceType::OutOfReach});
    if (isAtCreature || !(HasJustWorked(ToolStrike::InVain) || ToolStrike::IsHunt()))
        Tips::Explain("Info_OutOfReach");
}

void SwingItem::ShowImpact(Vector3 point, Vector3 normal, const ImpactSurface& surface) {
    Impinge(point, normal, surface, _alt);
    const Impact& felt = _alt ? altImpact : impact;
    if (CameraShaker* shaker = CameraShaker::Current())
        shaker->Shake(felt.magnitude, felt.roughness, felt.fadeIn, felt.fadeOut);
    Send<&SwingItem::CmdImpactEffects>(point, normal, _alt, surface.surface, DugLayers::IdOf(surface.layer),
                                       surface.effective);
}

// The others are told before they play the blow.
void SwingItem::TuneHit(float share) {
    _hitTune = Clamp01(share);
    Send<&SwingItem::CmdTuneHit>(*_hitTune);
}

void SwingItem::CmdTuneHit(float share) { Send<&SwingItem::RpcTuneHit>(Clamp01(share)); }

void SwingItem::CmdImpactEffects(Connection& sender, Vector3 point, Vector3 normal, bool alt,
                                 SurfaceType surface, int layerId, bool effective) {
    bool isSurface = surface >= SurfaceType::Default && surface <= SurfaceType::OutOfReach;
    bool isInHand = holder && !IsPocketed();
    if (isSurface && isInHand && ClientHands::Reach(sender, point) && s_blows->Take(sender, SecondsPerUse()))
        Send<&SwingItem::RpcImpactEffects>(point, normal, alt, surface, layerId, effective);
}

void SwingItem::RpcImpactEffects(Vector3 point, Vector3 normal, bool alt, SurfaceType surface, int layerId,
                                 bool effective) {
    Impinge(point, normal, {surface, layerId < 0 ? nullptr : DugLayers::Resolve(layerId), effective}, alt);
}

void SwingItem::Impinge(Vector3 point, Vector3 normal, const ImpactSurface& surface, bool alt) {
    const Impact& felt = alt ? altImpact : impact;
    _impactLeft = felt.duration;
    _impactTimeScale = felt.timeScale;
    const HitEffectProfile* profile = ProfileFor(surface, alt);
    if (!profile) return;
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->PlayProfile(profile, point, normal);
    _recoil = profile->recoil;
    _recoilTime = 0;
    std::optional<float> tune = std::exchange(_hitTune, {});
    SoundFX::PlayAt(profile->sound, point, tune ? Lerp(hitPitchRange.x, hitPitchRange.y, *tune) : 1);
}

const HitEffectProfile* SwingItem::ProfileFor(const ImpactSurface& surface, bool alt) const {
    const auto& set = alt && altHitProfiles && altHitProfiles->Count() > 0 ? altHitProfiles : hitProfiles;
    return set ? set->Resolve(surface) : nullptr;
}

void SwingItem::EndImpact() {
    if (std::exchange(_impactLeft, 0.0f) > 0) OnImpactEnd();
}

// The pose

ItemPose SwingItem::ComputeHold(const HoldContext& context) {
    Vector3 aim = context.aimRotation.Forward(), body = context.bodyRotation.Forward();
    _lookBias = Clamp(2 * (aim.x * body.z - aim.z * body.x), -1.0f, 1.0f);
    holdOffset = _restOffset;
    Quaternion turn;
    _firmness = IsSwinging() ? 1 : 0;
    if (IsSwinging()) {
        // A curve from the resting pose past the start pose to the end pose, and back as the value falls.
        float t = PoseValue(), u = 1 - t;
        holdOffset += _start.position * (2 * u * t) + _end.position * (t * t);
        turn = Slerp(Slerp(Quaternion(), _start.rotation, t), Slerp(_start.rotation, _end.rotation, t), t);
    }
    if (_recoilTime < _recoil.seconds) {
        float share = Sin(Pi * Sqrt(_recoilTime / _recoil.seconds)); // fast at first, then slowly back
        holdOffset += _recoil.position * share;
        turn = turn * Quaternion::Euler(_recoil.rotation * share);
    }
    holdRotation = (Quaternion::Euler(_restRotation) * turn).EulerAngles();
    return Super::ComputeHold(context);
}

HeldItem::Effort SwingItem::BodyEffort() const {
    if (!IsSwinging() || StrikeKind(IsAltSwing()) == SwingToolKind::Other) return {};
    float t = PoseValue();
    return {4 * t * (1 - t), t * t};
}
