/*
 * Plays the creature's calls at the egg's position, when the server decides so. Update spaces out
 * the ambient calls, while digs reported through AgitationManager::Disturbed lead to ServerReact
 * if the place is hot enough. Both go through Call, which plays the sound and then raises
 * ServerCalled. The two kinds share _nextAmbient, because a reaction also holds back the next
 * ambient call.
 */
#include "game/events/heat/CreatureVoice.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/agitation/AgitationManager.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>

COMPONENT_CLASS(CreatureVoice) {
    FIELDS(ambientVoice, reactionVoice, egg, calmInterval, rousedInterval, minFocusToReact, reactionCooldown,
           ambientHushAfterReaction);
}

static PeerLocal<Event<CreatureCall, Vector3>> s_called;
Event<CreatureCall, Vector3>& CreatureVoice::ServerCalled() { return *s_called; }

void CreatureVoice::Awake() {
    if (!ambientVoice) LogError("CreatureVoice: 'ambientVoice' is not assigned.");
    if (!reactionVoice) LogError("CreatureVoice: 'reactionVoice' is not assigned.");
    if (!egg) LogError("CreatureVoice: 'egg' is not assigned.");
}

void CreatureVoice::OnEnable() {
    AgitationManager::Disturbed().Add(this, [this](Vector3, float heat01) {
        if (heat01 >= minFocusToReact) ServerReact();
    });
}
void CreatureVoice::OnDisable() { AgitationManager::Disturbed().Remove(this); }

void CreatureVoice::Update() {
    if (!NetworkServer::IsActive() || !ambientVoice || !egg || Time::Now() < _nextAmbient) return;
    // While _nextAmbient is still 0, this pass only draws a time, so the creature doesn't call the
    // moment the server starts.
    if (_nextAmbient > 0) Call(ambientVoice, CreatureCall::Ambient);
    // At agitation 0.5, the default intervals blend to between 15.5 and 30 seconds.
    Vector2 interval = Lerp(calmInterval, rousedInterval, AgitationManager::Agitation01());
    _nextAmbient = Time::Now() + Dice().Float(interval.x, interval.y);
}

void CreatureVoice::ServerReact() {
    if (!NetworkServer::IsActive() || !reactionVoice || !egg || Time::Now() < _nextReaction) return;
    _nextReaction = Time::Now() + reactionCooldown;
    Call(reactionVoice, CreatureCall::Reaction);
    // Only ever delays: with the default hush of 6 seconds, a call due in 2 moves to 6, and one
    // due in 20 stays.
    _nextAmbient = std::max(_nextAmbient, Time::Now() + ambientHushAfterReaction);
}

void CreatureVoice::Call(const Sound& sound, CreatureCall kind) {
    Vector3 place = egg->transform.Position();
    SoundFX::PlayNetworkedAt(sound, place);
    ServerCalled().Raise(kind, place);
}
