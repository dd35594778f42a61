// Wheels, lamps and sounds, which every peer derives from what it sees of the cart.
#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/audio/AudioEffectController.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/player/InteractionStation.h"

// Wheels stay on the ground, whatever the body does above them.
void GolfCart::UpdateWheels(float deltaTime) {
    for (size_t i = 0; i < wheels.size(); ++i) {
        if (!wheels[i].anchor || !wheels[i].display) continue;
        const Transform& anchor = wheels[i].anchor->transform;
        Transform& display = wheels[i].display->transform;
        RaycastHit hit;
        Vector3 target = anchor.ToWorldPoint({0, -suspensionRestDistance, 0});
        if (Physics::Raycast(anchor.Position(), -anchor.Up(), hit, wheelRayLength, _wheelMask,
                             Physics::Triggers::Ignore))
            target = {anchor.Position().x, hit.point.y + wheelHeightOffset, anchor.Position().z};
        constexpr float FollowSpeed = 15;
        Vector3 position = Lerp(display.Position(), target, deltaTime * FollowSpeed);

        float& roll = _wheelRollAngles[i];
        if (wheelRollRadius > 0.0001f)
            roll = Repeat(
                roll + deltaTime * Dot(anchor.Forward(), _seenVelocity) / wheelRollRadius * RadToDeg, 360);
        display.SetPose(position, anchor.Rotation() * Quaternion::Euler(roll, 0, 0));
    }
}

// Sounds. Each loop has its own source, which walls muffle.

namespace {
AudioSource* Playing(const Ref<GameObject>& emitter) {
    AudioSource* source = emitter ? emitter->Get<AudioSource>() : nullptr;
    return source && source->IsPlaying() ? source : nullptr;
}
void Stop(const Ref<GameObject>& emitter) {
    if (AudioSource* source = Playing(emitter)) source->Stop();
}
// Starts it if it should be heard and isn't. False if there is nothing to hear.
bool Play(const Sound& sound, const Ref<GameObject>& emitter) {
    if (!Playing(emitter) && emitter && !Audio::IsPaused()) SoundFX::PlayLoopOn(sound, *emitter, true);
    return Playing(emitter);
}
void PlayWhile(bool condition, const Sound& sound, const Ref<GameObject>& emitter) {
    condition ? void(Play(sound, emitter)) : Stop(emitter);
}
void Steer(const Ref<GameObject>& emitter, float pitch, float volume) {
    AudioSource& source = *Playing(emitter);
    source.pitch = pitch;
    auto* controller = emitter->Get<AudioEffectController>();
    if (controller && controller->OcclusionOnly())
        controller->SetOcclusionOnlyBaseVolume(volume);
    else
        source.volume = volume;
}
constexpr float Silence = 0.001f;
}

void GolfCart::UpdateSounds(float deltaTime) {
    bool hasDriver = driverSeat && driverSeat->OccupantNetId() != 0;
    if (IsServer()) _isReversing = Dot(Forward(), _body->Velocity()) < -reverseThreshold;
    UpdateEngine(_seenVelocity.Length(), hasDriver, deltaTime);
    PlayWhile(_hornInput, hornLoopSound, hornEmitter);
    PlayWhile(hasDriver && _isReversing, backupBeepLoopSound, backupBeepEmitter);
    UpdateSqueal(deltaTime);
}

void GolfCart::UpdateEngine(float speed, bool hasDriver, float deltaTime) {
    if (hasDriver ? !Play(engineLoopSound, engineEmitter) : !Playing(engineEmitter)) return;
    float share = topSpeed > 0 ? Clamp01(speed / topSpeed) : 0;
    float level = hasDriver ? Lerp(engineIdleLevel, 1, share) : 0, step = engineTransitionSpeed * deltaTime;
    _enginePitch = MoveTowards(_enginePitch, Lerp(enginePitchRange.x, enginePitchRange.y, level), step);
    _engineVolume = MoveTowards(_engineVolume, Lerp(engineVolumeRange.x, engineVolumeRange.y, level), step);
    Steer(engineEmitter, _enginePitch, _engineVolume);
    if (!hasDriver && _engineVolume <= Silence) Stop(engineEmitter);
}

void GolfCart::UpdateSqueal(float deltaTime) {
    float target = float(_tireSquealLevel) / 15;
    _squealAmount = MoveTowards(_squealAmount, target, tireSquealFadeSpeed * deltaTime);
    if (target > 0 ? !Play(tireSquealLoopSound, tireSquealEmitter) : !Playing(tireSquealEmitter)) return;
    Steer(tireSquealEmitter, Lerp(tireSquealPitchRange.x, tireSquealPitchRange.y, _squealAmount),
          _squealAmount * tireSquealMaxVolume);
    if (target <= 0 && _squealAmount <= Silence) Stop(tireSquealEmitter);
}

void GolfCart::OnDestroy() {
    for (const auto& emitter : {engineEmitter, hornEmitter, backupBeepEmitter, tireSquealEmitter})
        Stop(emitter);
}
