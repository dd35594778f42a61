#include "game/deposits/StrikeableDeposit.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "game/effects/HitEffectsManager.h"

COMPONENT_CLASS(StrikeableDeposit) {
    FIELDS(hitSound, vazirSound, idleLoop, hitEffect, breakEffect, idlePitchRange, idlePitchGlide,
           idleFadeOut, idleEarshotPadding);
    RPC(RpcHit);
    RPC(RpcVazir);
}

static void PlayEffect(const Ref<GameObject>& effect, Vector3 point, Vector3 normal) {
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->Play(effect.Get(), point, normal);
}

// Strikes

void StrikeableDeposit::ServerOnStruck(const Strike& strike) {
    if (_broken) return;
    if (ServerCountStrike() < StrikesToBreak())
        ServerShowHit(strike);
    else
        ServerBreak(strike.striker);
}

int StrikeableDeposit::ServerCountStrike() { return _strikes = _strikes + 1; }

void StrikeableDeposit::ServerShowHit(const Strike& strike) {
    Send<&StrikeableDeposit::RpcHit>(strike.point, -strike.direction);
}

void StrikeableDeposit::ShowHit(Vector3 point, Vector3 normal) {
    SoundFX::PlayAt(hitSound, point);
    PlayEffect(hitEffect, point, normal);
}

void StrikeableDeposit::ServerBreak(Connection* striker) {
    _broken = true;
    Vector3 place = transform.Position();
    ServerTakeFromHolder();
    for (Collider* collider : gameObject.GetAllInChildren<Collider>()) collider->SetEnabled(false);
    StopManagerChecks();
    ServerOnBreak(striker);
    Send<&StrikeableDeposit::RpcVazir>(place);
    StartRoutine(ServerDestroyAfterVazir());
}

Routine StrikeableDeposit::ServerDestroyAfterVazir() {
    co_await Seconds{0.1};
    Destroy(gameObject);
}

void StrikeableDeposit::RpcVazir(Vector3 at) {
    StopHum(idleFadeOut);
    SoundFX::PlayAt(vazirSound, at);
    PlayEffect(breakEffect, at, Vector3::Up());
    for (Component* part : gameObject.GetAllInChildren<Component>())
        if (dynamic_cast<Renderer*>(part) || dynamic_cast<Collider*>(part)) part->SetEnabled(false);
}

// The hum

float StrikeableDeposit::Damage() const {
    int last = StrikesToBreak() - 1;
    return last > 0 ? Clamp01(float(_strikes) / float(last)) : 0;
}

float StrikeableDeposit::TargetPitch() const { return Lerp(idlePitchRange.x, idlePitchRange.y, Damage()); }

void StrikeableDeposit::OnClientStart() {
    Super::OnClientStart();
    _idlePitch = TargetPitch();
    _idleWanted = idleLoop != nullptr;
}

void StrikeableDeposit::Update() {
    if (!_idleWanted) return;
    _idlePitch += (TargetPitch() - _idlePitch) * Approach(idlePitchGlide, Time::Delta());
    if (!SoundFX::IsListenerInRange(transform.Position(), idleLoop->maxDistance + idleEarshotPadding))
        return std::exchange(_idle, {}).Stop(idleFadeOut);
    if (!_idle.IsValid()) _idle = SoundFX::PlayLoopAttached(idleLoop, transform, _idlePitch);
    _idle.SetPitch(_idlePitch);
}

void StrikeableDeposit::StopHum(float fadeOut) {
    _idleWanted = false;
    std::exchange(_idle, {}).Stop(fadeOut);
}

void StrikeableDeposit::OnDestroy() { StopHum(0); }
