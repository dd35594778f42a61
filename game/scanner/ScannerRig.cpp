/*
 * Holds the server's decisions about the aim, the dials and the charges, and writes them to synced
 * fields. A push moves only a target, which ServerStepAim then follows with limited speed and
 * acceleration. A scan spends a charge and hands its cone to ScanRevealManager, and
 * ServerTickCharges later refills them all. Changes to the dials or to their upper limits go
 * through Fit, so that they keep to the shared budget.
 */
#include "game/scanner/ScannerRig.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/day/GamePause.h"
#include "game/scanner/ScanRevealManager.h"
#include "game/scanner/ScannerUpgradeManager.h"
#include "game/terrain/EggMeshGenerator.h"

DESCRIBE_RECORD(ScannerRig::Dials, size, depth)
COMPONENT_CLASS(ScannerRig) {
    FIELDS(minRadiusDeg, maxRadiusDeg, maxDepthFrac, minLatitude, maxLatitude, startAzimuth, startLatitude,
           budgetFraction, aimMaxSpeed, aimAcceleration, reticleColor, flashTime, aimSmoothing, viewTurns,
           fixedViewYaw, maxCharges);
    PRIVATE_FIELDS(resourceFiltersEnabled);
    RPC(RpcScanFired);
}

void ScannerRig::Awake() { *s_instance = this; }

void ScannerRig::OnServerStart() {
    _dials = Fit(_dials);
    // The target starts at the aim, so the machine begins at rest.
    _aim = _target = Clamped({startAzimuth, startLatitude});
    _charges = MaxCharges();
}

// What a scan covers

float ScannerRig::SpreadDegrees(float spread01) const { return Lerp(minRadiusDeg, maxRadiusDeg, spread01); }

float ScannerRig::DepthMeters(float depth01) const {
    // Found on first use and then kept. Without an egg, the depth is worked out for a radius of 1.
    if (!_egg) _egg = GameObject::Find<EggMeshGenerator>();
    return (_egg ? _egg->Radius() : 1) * Clamp01(depth01) * maxDepthFrac;
}

int ScannerRig::EffectiveFilterMask() const {
    const auto* upgrades = ScannerUpgradeManager::Instance();
    // A type must be both selected and unlocked. Where either rule doesn't apply, ~0 lets all
    // types through.
    return (_resourceFiltersEnabled ? _filterMask.Get() : ~0) &
           (upgrades ? upgrades->UnlockedTypeMask() : ~0);
}

// Scans. All charges come back together, counted from the first that was spent.

bool ScannerRig::ServerScan() {
    SERVER_ONLY(false);
    int types = EffectiveFilterMask();
    // Refused before a charge is spent, so a scan for no types costs nothing.
    if (_charges < 1 || types == 0) return false;
    // The clock starts only when the charges are full, so this test must come before one is taken.
    // With three charges and 60 seconds, scans at 0, 10 and 20 seconds all come back at 60.
    if (_charges >= MaxCharges()) _rechargeAt = GameTime::Now() + scanCooldown;
    _charges -= 1;
    if (auto* reveal = ScanRevealManager::Instance())
        _foundNothingNew = !reveal->ServerScan(_aim->Direction(), ConeRadiusDeg(), ScanDepthFrac(), types);
    Send<&ScannerRig::RpcScanFired>();
    return true;
}

void ScannerRig::ServerTickCharges() {
    if (_charges >= MaxCharges() || GameTime::Now() < _rechargeAt) return;
    _charges = MaxCharges();
    _foundNothingNew = false;
}

float ScannerRig::CooldownLeft() const {
    // The clamp gives 0 when the time is up but the charges have not been refilled yet.
    return _charges >= MaxCharges() ? 0 : Clamp(float(_rechargeAt - GameTime::Now()), 0.0f, scanCooldown);
}

void ScannerRig::SetScanCooldown(float seconds) {
    SERVER_ONLY();
    scanCooldown = Max(0, seconds);
    // A shorter cooldown also shortens the one that is running: with 50 seconds left, setting 20
    // leaves 20. A longer one doesn't delay it.
    _rechargeAt = std::min(_rechargeAt.Get(), GameTime::Now() + scanCooldown);
}

// The aim

ScanAim ScannerRig::Clamped(ScanAim aim) const {
    // The azimuth wraps round the egg, while the latitude stops at its limits.
    return {Repeat(aim.azimuth, 360), Min(Max(aim.latitude, MinLatitude()), maxLatitude)};
}

// The target stays near enough for the machine to stop there. Otherwise it would keep moving long after a button is
// released.
void ScannerRig::ServerDriveAim(Vector2 push) {
    SERVER_ONLY();
    if (push != Vector2()) _foundNothingNew = false;
    ScanAim wanted = Clamped({_target.azimuth + push.x, _target.latitude + push.y});
    // From full speed, 40 * 40 / (2 * 60) gives about 13.3 degrees to stop in.
    float brakingDistance = aimMaxSpeed * aimMaxSpeed / (2 * aimAcceleration);
    _target = _aim->Moved(ClampLength(_aim->WayTo(wanted), brakingDistance));
}

void ScannerRig::ServerStepAim(float time) {
    Vector2 way = _aim->WayTo(_target);
    float distance = way.Length();
    // At rest on the target, the synced aim isn't written at all.
    if (distance <= 1e-4f && _aimVelocity.SqrLength() <= 1e-6f) return;
    // The highest speed from which it can still brake in time: 3 degrees before the target, that
    // is about 19 degrees a second.
    Vector2 wanted = way.Normalized() * Min(aimMaxSpeed, Sqrt(2 * aimAcceleration * distance));
    _aimVelocity = MoveTowards(_aimVelocity, wanted, aimAcceleration * time);
    Vector2 step = _aimVelocity * time;
    // A step that would reach or pass the target ends on it, or the aim would swing back and
    // forth. The dot product leaves out steps that still lead away after a turn.
    if (distance <= 1e-5f || (Dot(step, way) > 0 && step.Length() >= distance)) {
        _aimVelocity = {};
        _aim = _target;
    } else {
        // Speed left over from an earlier direction could carry the aim past a latitude limit.
        _aim = Clamped(_aim->Moved(step));
    }
}

// The dials

ScannerRig::Dials ScannerRig::Fit(Dials dials) const {
    dials = {Clamp01(dials.size), Clamp01(dials.depth)};
    float used = dials.size * maxSpread01 + dials.depth * maxDepth01;
    // Both dials shrink by the same share. With limits of 0.25 and 0.3 the budget is 0.33, so two
    // full dials use 0.55 and each drops to 0.6.
    float share = used > Max(Budget(), 1e-5f) ? Budget() / used : 1;
    return {dials.size * share, dials.depth * share};
}

ScannerRig::Dials ScannerRig::Fit(Dials dials, bool depthYields) const {
    float size = maxSpread01 * Clamp01(dials.size), depth = maxDepth01 * Clamp01(dials.depth);
    // These are references, so the limits below change size and depth themselves. With limits of
    // 0.25 and 0.3 and both dials full, a yielding depth gets 0.33 - 0.25 = 0.08, a dial of about
    // 0.27.
    float& yields = depthYields ? depth : size;
    float& stays = depthYields ? size : depth;
    stays = Min(stays, Budget());
    yields = Min(yields, Budget() - stays);
    // A limit of 0 gives a dial of 0 instead of a division by zero.
    auto share = [](float part, float whole) { return whole > 1e-4f ? Clamp01(part / whole) : 0; };
    return {share(size, maxSpread01), share(depth, maxDepth01)};
}

void ScannerRig::ServerSetDials(Dials dials) {
    SERVER_ONLY();
    _dials = Fit(dials);
}

void ScannerRig::SetMaxSpread(float spread01) {
    SERVER_ONLY();
    maxSpread01 = Clamp01(spread01);
    // The limit changes both the budget and what the dial uses of it, so the old dials may no
    // longer fit.
    _dials = Fit(_dials);
}

void ScannerRig::SetMaxDepth(float depth01) {
    SERVER_ONLY();
    maxDepth01 = Clamp01(depth01);
    _dials = Fit(_dials);
}

// What else is set at its screen

void ScannerRig::ServerSetFilters(int mask) {
    SERVER_ONLY();
    _filterMask = mask;
}

void ScannerRig::ServerSeedFilterMask(int allTypes) {
    SERVER_ONLY();
    // Only the first call has an effect.
    if (!std::exchange(_filterMaskSeeded, true)) _filterMask = allTypes;
}

void ScannerRig::ServerSetView(float yaw, double at) {
    SERVER_ONLY();
    _viewYaw = Repeat(yaw, 360);
    // The sender's moment is accepted only within the last second, and never in the future.
    _viewYawAt = std::clamp(at, GameTime::Now() - 1, GameTime::Now());
}
