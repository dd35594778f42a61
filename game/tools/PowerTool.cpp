#include "game/tools/PowerTool.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "game/deposits/FreedDeposit.h"
#include "game/effects/HitEffectsManager.h"
#include "game/notices/Tips.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/shell/EggShellChunk.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(PowerTool) {
    FIELDS(strikeRate, strikesPerHit, spinUpTime, spinDownTime, strikePoint, strikeReach, hitProfiles,
           runOffset, runRotation, shakePosition, shakeRotation, airShakeMagnitude, contactShakeMagnitude,
           startSound, idleLoopSound, strikeLoopSound, spinUpPitch, contactPitch);
    COMMAND(CmdSetRunning);
}

static constexpr float HitRadius = 0.05f;
static constexpr float StrikeVolume = 0.2f; // of a single strike, as many are heard at once

void PowerTool::Awake() {
    Super::Awake();
    _seed = Dice().Float(0, 1000);
    _restOffset = holdOffset;
    _restRotation = holdRotation;
}

// Running

bool PowerTool::IsOn() const { return IsOwner() ? _running : isRunning.Get(); }

void PowerTool::OnUseStart() {
    if (!IsOwner()) return;
    _running = true;
    _strikesUntilHit = 1;
    Send<&PowerTool::CmdSetRunning>(true);
}

void PowerTool::OnUseStop() {
    if (!IsOwner()) return;
    _running = false;
    Send<&PowerTool::CmdSetRunning>(false);
}

void PowerTool::CmdSetRunning(bool running) { isRunning = running && holder; }

void PowerTool::StopRunning() {
    _running = false;
    if (IsServer()) isRunning = false;
}

void PowerTool::Update() {
    float time = Time::Delta();
    if (IsOn() != std::exchange(_wasOn, IsOn())) {
        if (_wasOn) SoundFX::PlayAttached(startSound, transform);
        _wasOn ? StartLoops() : FadeLoops();
    }
    bool runs = IsRunning();
    if (runs || _spin > 0) {
        _spin = MoveTowards(_spin, runs ? 1 : 0, time / (runs ? spinUpTime : spinDownTime));
        _phase += _spin * strikeRate * time;
        if (_phase >= 1 && runs) Strike(int(_phase));
        _phase = Repeat(_phase, 1);
        AnimateMechanism(_spin, _phase);
        UpdateLoops();
    }
    ShakeView();
}

// Striking

// What the tip is touching.
bool PowerTool::TryCastStrike(RaycastHit& hit) const {
    constexpr float Backoff = 0.15f;
    if (!strikePoint) return false;
    const Transform& tip = strikePoint->transform;
    Ray ray{tip.Position() - tip.Forward() * Backoff, tip.Forward()};
    return ToolStrike::TryCastHit(ray, HitRadius, Backoff + strikeReach, *this,
                                  holder ? holder->GetPlayer() : nullptr, hit);
}

// What the holder is looking at, if the tip can reach it, or could from `nearer` metres closer. Flesh that they see
// between two pieces of shell is what they mean, however narrow the gap is.
bool PowerTool::TryAimHit(RaycastHit& hit, float nearer) const {
    const Camera* camera = Camera::Viewer();
    if (!strikePoint || !camera) return false;
    float range = Distance(camera->transform.Position(), strikePoint->transform.Position()) + strikeReach;
    if (!ToolStrike::TryGetAimHit(*this, HitRadius, range + nearer, hit)) return false;
    constexpr float Thin = 0.01f;
    RaycastHit seen;
    if (hit.collider->gameObject.Get<EggShellChunk>() &&
        ToolStrike::TryGetAimHit(*this, Thin, range + nearer, seen) &&
        seen.collider->gameObject.GetInParents<EggTerrainSync>())
        hit = seen;
    return true;
}

bool PowerTool::WouldWork(float nearer) const {
    RaycastHit hit;
    return TryAimHit(hit, nearer) && PredictWork(hit) == SwingOutcome::Effective;
}

bool PowerTool::IsAStepShort() const {
    RaycastHit hit;
    return (!ToolStrike::IsHunt() && WouldWork(ToolStrike::AStep)) ||
           (TryAimHit(hit, ToolStrike::AStep) && ToolStrike::CreatureAt(hit));
}

bool PowerTool::HasActionTarget() const { return IsOwner() && holder && WouldWork(); }

// Slow machines show several strikes as one. The holder sees them at the place they are working on, the others where
// the tip is pointing.
void PowerTool::Strike(int strikes) {
    RaycastHit hit;
    _touches = IsOwner() ? TryAimHit(hit) : TryCastStrike(hit);
    const auto* deposit = _touches ? hit.collider->gameObject.GetInParents<FreedDeposit>() : nullptr;
    if (_touches && hitProfiles && !(deposit && deposit->OwnsHitEffects())) {
        const HitEffectProfile* profile =
            hitProfiles->Resolve(ToolStrike::ResolveImpactSurface(hit, PredictWork(hit)));
        if (HitEffectsManager* effects = HitEffectsManager::Instance())
            effects->PlayProfile(profile, hit.point, hit.normal);
        if (profile) SoundFX::PlayAt(profile->sound, hit.point, 1, StrikeVolume);
    }
    if (!IsOwner()) return;
    if (!_touches) {
        if (!HasJustWorked(ToolStrike::InVain) && (IsAStepShort() || IsAtOwnHole())) ExplainReach();
        return;
    }
    if ((_strikesUntilHit -= strikes) > 0) return;
    _strikesUntilHit = Max(1, _strikesUntilHit + strikesPerHit);
    Work(hit);
}

// Whether its holder is looking past the place where they last worked, at something deeper inside.
bool PowerTool::IsAtOwnHole() const {
    constexpr float Beside = 0.7f, Deep = 4; // the egg is hollow
    RaycastHit wall;
    if (!_workPlace || ToolStrike::IsHunt() || !TryAimHit(wall, Deep)) return false;
    Vector3 eye = Camera::Viewer()->transform.Position();
    return Distance(MoveTowards(eye, wall.point, Distance(eye, *_workPlace)), *_workPlace) < Beside;
}

// Players who hold it against a loose piece don't mean the wall behind it, unless the piece is in the hole that they
// are digging.
void PowerTool::ExplainReach() const {
    if (IsAtOwnHole()) return Tips::Explain("Tip_HoleTooDeep");
    Tips::Tip piece;
    if (holder) piece = holder->Aim().WhyNotByHand();
    Tips::Explain(piece ? piece : Tips::Tip{"Info_OutOfReach"});
}

void PowerTool::Work(const RaycastHit& hit) {
    NoteWork();
    ToolStrike::ReactToContact(hit, StrikeKind());
    if (DoWork(hit) != SwingOutcome::Effective) return;
    _workPlace = hit.point;
    Tips::Withdraw("Tip_HoleTooDeep");
    RaiseLocalEffectiveUse(false, hit.point);
    UseDurability(1);
}
