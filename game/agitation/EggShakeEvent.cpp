/*
 * Shakes the egg in two separate halves: routines for the server that break the shell over time,
 * and calls for a peer that move the camera, raise dust, flicker lights and play sounds. Neither
 * half starts the other; a landing reported by EggClawIntro plays the blow's picture and sound
 * without its damage. Split and Peel both gather ids from the shell manager, draw some at random
 * and hand them to Trickle, which spreads the work over time.
 */
#include "game/agitation/EggShakeEvent.h"

#include "engine/base/Log.h"
#include "engine/effects/CameraShaker.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/EggClawIntro.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggDust.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/SpikeLightBudget.h"

COMPONENT_CLASS(EggShakeEvent) {
    FIELDS(magnitude, roughness, fadeIn, fadeOut, telegraphMagnitude, telegraphDuration, splitCount,
           splitThreshold, telegraphSplitCount, telegraphSplitsDuration, peelCount, terrainSync,
           lurchHealAmount, dustParticles, dustBurst, dustDuration, dustEmissionCurve, creatureTelegraphSound,
           creatureFireSound, splitsDuration, midGap, peelsDuration, telegraphLightFlicker, lurchLightFlicker,
           onTelegraph, onFire, shellSync, egg);
}

namespace {
PeerLocal<Event<float, float>> s_lightsShaken;

// Works on its own copy and keeps the front after shuffling, so no entry is drawn twice. Of 6 ids,
// a count of 10 keeps 6 and a count of -1 keeps none.
std::vector<int> PickRandom(std::vector<int> ids, int count) {
    Shuffle(ids, Dice());
    ids.resize(std::min(ids.size(), size_t(std::max(0, count))));
    return ids;
}
}

Event<float, float>& EggShakeEvent::LightsShaken() { return *s_lightsShaken; }

void EggShakeEvent::Awake() {
    // A duplicate leaves before it subscribes to anything; otherwise a landing would play the blow
    // twice.
    if (Instance()) {
        LogError("[EggShakeEvent] duplicate egg shake service '{}'", gameObject.name);
        return SetEnabled(false);
    }
    *s_instance = this;
    LightsShaken().Add(this, &SpikeLightBudget::OnLightsShaken);
    EggClawIntro::Landed().Add(this, [this] { PlayLurch(); });
    // _shell is found only by way of shellSync, which is why Split and Peel test _shell alone
    // before they use both.
    if (shellSync) _shell = shellSync->gameObject.Get<EggShellManager>();
    if (!shellSync) LogError("EggShake: 'shellSync' is not assigned.");
    if (!egg) LogError("EggShake: 'egg' (EggMeshGenerator) is not assigned.");
    if (!dustParticles) LogError("EggShake: 'dustParticles' is not assigned.");
    if (!creatureTelegraphSound) LogError("EggShake: 'creatureTelegraphSound' is not assigned.");
    if (!creatureFireSound) LogError("EggShake: 'creatureFireSound' is not assigned.");
}

Routine EggShakeEvent::ServerTelegraphDamage() {
    constexpr float Delay = 0.75f;
    if (!NetworkServer::Require(__PRETTY_FUNCTION__)) co_return;
    // Started beside the wait, not awaited, so the routine lasts just telegraphDuration. By
    // default chunks split at 0.75, 0.95 and 1.15 seconds, and the warning ends at 2.
    StartRoutine(Split(telegraphSplitCount, telegraphSplitsDuration, Delay));
    if (telegraphDuration > 0) co_await Seconds{telegraphDuration};
}

void EggShakeEvent::ServerLurch() {
    SERVER_ONLY();
    StartRoutine(ServerLurchDamage());
}

// The steps run strictly one after another: healing, splits, a pause, peels. Without healing the
// defaults take 0.8 + 0.2 + 1.2 = 2.2 seconds.
Routine EggShakeEvent::ServerLurchDamage() {
    if (terrainSync && lurchHealAmount > 0) co_await terrainSync->ServerHealTick(lurchHealAmount, false);
    co_await Split(splitCount, splitsDuration, 0);
    if (midGap > 0) co_await Seconds{midGap};
    co_await Peel(peelCount, peelsDuration);
}

Routine EggShakeEvent::Split(int count, float seconds, float delay) {
    if (!_shell) co_return;
    // Waits before it collects the ids, so that it draws from the chunks active when the splitting
    // begins.
    if (delay > 0) co_await Seconds{delay};
    std::vector<int> ids;
    _shell->CollectActiveChunkIds(ids);
    co_await Trickle(PickRandom(std::move(ids), count), seconds, [this](int id) {
        // Time passes between the draw and this call, so the chunk may be gone by now.
        if (_shell->HasChunk(id)) shellSync->ServerSplitChunkSilent(id, splitThreshold);
    });
}

Routine EggShakeEvent::Peel(int count, float seconds) {
    if (!_shell) co_return;
    std::vector<int> ids;
    _shell->CollectPeelableChunkIds(ids);
    co_await Trickle(PickRandom(std::move(ids), count), seconds, [this](int id) {
        if (_shell->HasPeelableChunk(id)) shellSync->RequestPeelChunk(id, nullptr);
    });
}

// Takes the list and the action by value, because the routine outlives the call that started it.
// It waits after the last id too, so 10 ids over 0.8 seconds act 0.08 apart and end at 0.8. With
// no ids it ends at once, and with no seconds it does all in one go.
Routine EggShakeEvent::Trickle(std::vector<int> ids, float seconds, std::function<void(int)> act) {
    for (int id : ids) {
        act(id);
        if (seconds > 0) co_await Seconds{seconds / float(ids.size())};
    }
}

void EggShakeEvent::Play(Severity severity) {
    severity == Severity::Telegraph ? PlayTelegraph() : PlayLurch();
}

void EggShakeEvent::PlayTelegraph() {
    // The two shares add up to the whole warning: 2 seconds give 0.6 of rising and 1.4 of fading.
    if (telegraphMagnitude > 0) Shake(telegraphMagnitude, 0.3f * telegraphDuration, 0.7f * telegraphDuration);
    Call(creatureTelegraphSound);
    LightsShaken().Raise(telegraphLightFlicker, telegraphDuration);
    onTelegraph.Raise();
}

void EggShakeEvent::PlayLurch() {
    Shake(magnitude, fadeIn, fadeOut);
    _dust.Stop(); // only the latest one counts
    _dust =
        StartRoutine(EggDust::EmitOverEgg(dustParticles, egg, dustBurst, dustDuration, dustEmissionCurve));
    Call(creatureFireSound);
    // The lights flicker as long as the camera shakes, by default 0.2 + 1.5 = 1.7 seconds.
    LightsShaken().Raise(lurchLightFlicker, fadeIn + fadeOut);
    onFire.Raise();
}

void EggShakeEvent::Shake(float strength, float in, float out) const {
    if (CameraShaker* shaker = CameraShaker::Current()) shaker->Shake(strength, roughness, in, out);
}

void EggShakeEvent::Call(const Sound& sound) const {
    if (sound && egg) SoundFX::PlayAt(sound, egg->transform.Position());
}
