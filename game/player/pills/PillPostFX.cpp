/*
 * Turns the local player's active pill into screen effects and altered world sound. It asks for
 * the state anew each frame, so an effect that runs out, or a missing player, simply makes
 * everything fade back. The volumes are faded here, while the ducker gets a new target only when
 * it changes and does its own fading.
 */
#include "game/player/pills/PillPostFX.h"

#include "engine/objects/Time.h"
#include "engine/render/PostVolume.h"
#include "game/audio/WorldAudioDucker.h"
#include "game/player/Player.h"
#include "game/player/pills/PlayerPillEffects.h"

COMPONENT_CLASS(PillPostFX) {
    FIELDS(impairedVolume, acidVolume, swallowVolume, fadeDuration, swallowPulseDuration, hueScrollSpeed,
           impairedMuffle, acidThin, audioFadeSeconds);
}

void PillPostFX::LateUpdate() {
    const Player* player = Player::Local();
    const PlayerPillEffects* effects = player ? player->GetPillEffects() : nullptr;
    bool impaired = effects && effects->IsActive(PillEffect::Impaired);
    bool acid = effects && effects->IsActive(PillEffect::Acid);
    Fade(*impairedVolume, _impaired, impaired);
    Fade(*acidVolume, _acid, acid);
    if (_acid > 0) acidVolume->hue = Repeat(acidVolume->hue + hueScrollSpeed * Time::Delta(), 360);
    if (effects) Pulse(effects->EndTime(), bool(effects->Active()));
    ColourSound(impaired ? impairedMuffle : 0, acid ? acidThin : 0);
}

void PillPostFX::Fade(PostVolume& volume, float& share, bool in) {
    share = MoveTowards(share, in ? 1 : 0, Time::Delta() / fadeDuration);
    // Eases in and out: a share of 0.25 gives a weight of about 0.16, and 0.5 gives 0.5.
    volume.weight = share * share * (3 - 2 * share);
}

void PillPostFX::Pulse(double endTime, bool hasEffect) {
    // A changed end time means a new pill, even if it has the same effect as the last. Clearing
    // changes it too, but leaves no effect and so starts no pulse.
    if (std::exchange(_lastEndTime, endTime) != endTime && hasEffect) _pulse = 0;
    _pulse = MoveTowards(_pulse, 1, Time::Delta() / swallowPulseDuration);
    swallowVolume->weight = Sin(Pi * _pulse);
}

void PillPostFX::ColourSound(float muffle, float thin) {
    WorldAudioDucker* ducker = WorldAudioDucker::Instance();
    if (!ducker || (muffle == _muffle && thin == _thin)) return;
    _muffle = muffle, _thin = thin;
    if (muffle > 0 || thin > 0)
        ducker->Duck(*this, 1, muffle, thin, audioFadeSeconds);
    else
        ducker->Release(*this, audioFadeSeconds);
}

void PillPostFX::OnDisable() {
    // Forgetting the last values makes ColourSound ask for ducking again if this is enabled while
    // a pill still works.
    _muffle = _thin = 0;
    if (WorldAudioDucker* ducker = WorldAudioDucker::Instance()) ducker->Release(*this, 0);
}
