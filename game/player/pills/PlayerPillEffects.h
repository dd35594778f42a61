// What a swallowed pill does to a player, for as long as it lasts. The next one replaces it. All peers know about it,
// and code that moves, shows and plays the player asks here.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/References.h"
#include "game/audio/SoundFX.h"
#include "game/audio/VoiceEffectProfile.h"
#include "game/player/pills/PillEffect.h"

#include <optional>

class Animator;
class Player;

struct PillEffectDuration {
    PillEffect effect = PillEffect::Placebo;
    float seconds = 0;
    RECORD(PillEffectDuration);
};

class PlayerPillEffects : public NetworkComponent {
    COMPONENT(PlayerPillEffects, NetworkComponent);

public:
    void ServerApply(PillEffect effect);
    void ServerClear();

    bool IsActive(PillEffect effect) const { return Active() == effect; }
    std::optional<PillEffect> Active() const;
    float RemainingSeconds() const;
    double EndTime() const { return _endTime; } // in GameTime; different for each pill

    float SwingCooldownMultiplier() const {
        return IsActive(PillEffect::SwingSpeed) ? _swingCooldownMultiplier : 1;
    }
    bool SuppressFallRagdoll() const { return IsActive(PillEffect::Jump); }
    static int ExtraRollsFor(const Player* player); // in games of chance, where the best one counts

protected:
    void Awake() override;
    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

private:
    float SprintMultiplier() const;
    float FovMultiplier() const;
    void ColourVoice();
    void HearOthersJump();
    void PlayJump();

    // Set in content.
    std::vector<PillEffectDuration> _durations;
    float _jumpMultiplier = 1.6f;
    float _sprintMultiplier = 1.4f, _sprintFovMultiplier = 1.1f;
    float _acidSprintMultiplier = 1.25f, _acidFovMultiplier = 1.05f;
    float _swingCooldownMultiplier = 0.5f;
    int _luckExtraRolls = 1;
    std::shared_ptr<VoiceEffectProfile> _impairedVoiceEffect, _acidVoiceEffect;
    Sound _jumpSound;
    float _remoteJumpRiseSpeed = 4; // a player who leaves the ground faster than this has jumped

    Sync<PillEffect> _current{this};
    Sync<double> _endTime{this};

    Ref<Player> _player;
    std::shared_ptr<VoiceEffectProfile> _voiceEffect; // currently applied to the voice
    Ref<Animator> _animator;
    bool _wasGrounded = false;
    float _lastHeight = 0;
};
