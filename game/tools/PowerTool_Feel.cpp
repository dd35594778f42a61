// A running tool's sounds, and how it pulls at hands and eyes.
#include "engine/effects/CameraShaker.h"
#include "engine/math/Noise.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/tools/PowerTool.h"

// Joiners hear it running, not starting.
void PowerTool::OnClientStart() {
    // StartLoops is called without startSound, and _wasOn takes the same state so that both agree
    // from the start.
    if (isRunning) StartLoops();
    _wasOn = isRunning;
}

void PowerTool::OnDestroy() {
    // The fading pair is stopped too, since FadeLoops may have handed over loops that are still
    // dying away.
    for (const SoundHandle& loop : {_idleLoop, _strikeLoop, _fadingIdle, _fadingStrike}) loop.Stop();
    if (_viewShake) _viewShake->FadeOut(0);
}

void PowerTool::StartLoops() {
    _idleLoop = SoundFX::PlayLoopAttached(idleLoopSound, transform);
    _strikeLoop = SoundFX::PlayLoopAttached(strikeLoopSound, transform);
}

void PowerTool::FadeLoops() {
    _touches = false;
    _idleLoop.Stop(spinDownTime);
    _strikeLoop.Stop(spinDownTime);
    // The handles move to the fading pair, so UpdateLoops can still lower their pitch while the
    // motor slows down, and the live pair is empty for the next StartLoops.
    _fadingIdle = std::exchange(_idleLoop, {});
    _fadingStrike = std::exchange(_strikeLoop, {});
}

void PowerTool::UpdateLoops() {
    constexpr float TouchFade = 0.1f;
    _touchBlend = MoveTowards(_touchBlend, _touches ? 1 : 0, Time::Delta() / TouchFade);
    // At half speed, with a spinUpPitch of 0.6, the first factor is 0.8.
    float pitch = Lerp(spinUpPitch, 1, _spin) * Lerp(1, contactPitch, _touchBlend);
    for (const SoundHandle& loop : {_idleLoop, _strikeLoop, _fadingIdle, _fadingStrike}) loop.SetPitch(pitch);
    // The strike loop runs all the time and is merely silent until the tip touches something.
    if (strikeLoopSound) _strikeLoop.SetVolume(strikeLoopSound->volume * _touchBlend);
}

void PowerTool::ShakeView() {
    constexpr float Roughness = 20;
    const bool isFelt = _spin > 0 && IsOwner();
    CameraShaker* shaker = CameraShaker::Current();
    if (isFelt && !_viewShake && shaker) _viewShake = shaker->StartShake(1, Roughness);
    if (!_viewShake) return;
    // At full speed and half contact, the default magnitudes give 0.175.
    _viewShake->strength = _spin * Lerp(airShakeMagnitude, contactShakeMagnitude, _touchBlend);
    // A tool that changes hands while it still spins must let go of its former owner's view at
    // once.
    if (isFelt) return;
    _viewShake->FadeOut(0);
    _viewShake = nullptr;
}

ItemPose PowerTool::ComputeHold(const HoldContext& context) {
    constexpr float BlendSpeed = 10, ShakeFrequency = 25;
    _poseBlend = MoveTowards(_poseBlend, IsRunning() ? 1 : 0, BlendSpeed * Time::Delta());
    _firmness = _spin;

    float time = float(Time::Now()) * ShakeFrequency;
    auto noise = [&](float row) { return 2 * GradientNoise(time, _seed + row) - 1; };
    Vector3 push{noise(0), noise(13.7f), noise(29.1f)}, turn{noise(47.3f), noise(61.9f), noise(83.5f)};
    // Both are computed from the rest pose each time, so the shaking never adds up.
    holdOffset = Lerp(_restOffset, runOffset, _poseBlend) + push * (shakePosition * _spin);
    Quaternion pose = Slerp(Quaternion::Euler(_restRotation), Quaternion::Euler(runRotation), _poseBlend);
    holdRotation = (pose * Quaternion::Euler(turn * (shakeRotation * _spin))).EulerAngles();
    return Super::ComputeHold(context);
}
