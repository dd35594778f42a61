/*
 * Keeps one effect and its end time in synced state, which the server writes and each peer
 * compares with the game time. So an effect runs out everywhere without a timer or a message, and
 * nothing has to be undone: Update passes on the current multipliers each frame, and they are 1
 * without a matching pill. The voice is touched only on a change, and the sound of a jump comes
 * from the character's event or, for other people's players, from watching them.
 */
#include "game/player/pills/PlayerPillEffects.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/day/GamePause.h"
#include "game/day/NightOrder.h"
#include "game/player/Player.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/voice/PlayerVoiceChat.h"

#include <algorithm>

// ServerApply uses the value of an effect as an index into these names, so they must stay in the
// order of the enum.
DESCRIBE_ENUM(PillEffect, Placebo, Jump, Sprint, SwingSpeed, Luck, Impaired, Acid)
DESCRIBE_RECORD(PillEffectDuration, effect, seconds)
COMPONENT_CLASS(PlayerPillEffects) {
    PRIVATE_FIELDS(durations, jumpMultiplier, sprintMultiplier, sprintFovMultiplier, acidSprintMultiplier,
                   acidFovMultiplier, swingCooldownMultiplier, luckExtraRolls, impairedVoiceEffect,
                   acidVoiceEffect, jumpSound, remoteJumpRiseSpeed);
}

static void ClearAll() {
    for (Player* player : Player::All()) player->GetPillEffects()->ServerClear();
}
// Closing the day ends the effects of all players, so none lasts into the next one.
static NightHook s_sober(NightStep::CloseDay, "PlayerPillEffects", &ClearAll);

void PlayerPillEffects::Awake() {
    _player = gameObject.Get<Player>();
    _animator = gameObject.GetInChildren<Animator>(true);
    if (_durations.empty())
        LogError("PlayerPillEffects '{}': no effect durations configured", gameObject.name);
}

void PlayerPillEffects::ServerApply(PillEffect effect) {
    SERVER_ONLY();
    auto duration = std::ranges::find(_durations, effect, &PillEffectDuration::effect);
    if (duration == _durations.end())
        return LogError("PlayerPillEffects '{}': no duration configured for {}", gameObject.name,
                        TypeOf<PillEffect>().Names()[size_t(effect)]);
    // An effect without a positive duration changes nothing, and a pill swallowed earlier keeps
    // working. Otherwise the new one replaces it and starts its full time: 30 s applied at 100 end
    // at 130, whatever was left before.
    if (duration->seconds <= 0) return;
    _current = effect;
    _endTime = GameTime::Now() + double(duration->seconds);
}

void PlayerPillEffects::ServerClear() {
    SERVER_ONLY();
    // The effect itself keeps its old value, which no longer counts once the end time has passed.
    // Read it through Active, not directly.
    _endTime = 0;
}

// Effects

std::optional<PillEffect> PlayerPillEffects::Active() const {
    return GameTime::Now() < _endTime ? std::optional(_current.Get()) : std::nullopt;
}

float PlayerPillEffects::RemainingSeconds() const { return Max(0, float(_endTime - GameTime::Now())); }

float PlayerPillEffects::SprintMultiplier() const {
    return IsActive(PillEffect::Sprint) ? _sprintMultiplier
           : IsActive(PillEffect::Acid) ? _acidSprintMultiplier
                                        : 1;
}

float PlayerPillEffects::FovMultiplier() const {
    return IsActive(PillEffect::Sprint) ? _sprintFovMultiplier
           : IsActive(PillEffect::Acid) ? _acidFovMultiplier
                                        : 1;
}

// Can be asked without a player, who then gets no extra rolls.
int PlayerPillEffects::ExtraRollsFor(const Player* player) {
    const PlayerPillEffects* effects = player ? player->GetPillEffects() : nullptr;
    return effects && effects->IsActive(PillEffect::Luck) ? effects->_luckExtraRolls : 0;
}

void PlayerPillEffects::Update() {
    bool runs = IsActive(PillEffect::Sprint) || IsActive(PillEffect::Acid);
    _player->GetCharacter()->SetPillModifiers(IsActive(PillEffect::Jump) ? _jumpMultiplier : 1,
                                              SprintMultiplier(), runs);
    _player->GetCamera()->SetFovMultiplier(FovMultiplier());
    ColourVoice();
    if (!IsOwner()) HearOthersJump();
}

void PlayerPillEffects::ColourVoice() {
    auto effect = IsActive(PillEffect::Impaired) ? _impairedVoiceEffect
                  : IsActive(PillEffect::Acid)   ? _acidVoiceEffect
                                                 : nullptr;
    // Hands over the voice effect only when it differs from the last one; null takes the override
    // away.
    if (std::exchange(_voiceEffect, effect) != effect) _player->GetVoiceChat()->SetVoiceOverride(effect);
}

// Jumps

void PlayerPillEffects::OnEnable() {
    gameObject.Get<PlayerCharacter>()->Jumped.Add(this, [this] { PlayJump(); });
}
void PlayerPillEffects::OnDisable() { gameObject.Get<PlayerCharacter>()->Jumped.Remove(this); }

void PlayerPillEffects::HearOthersJump() {
    // Both exchanges run each frame, so that the height and the grounded state are always those of
    // the frame before.
    float height = transform.Position().y, rise = height - std::exchange(_lastHeight, height);
    bool isGrounded = _animator->GetBool("Grounded");
    bool leavesGround = std::exchange(_wasGrounded, isGrounded) && !isGrounded;
    // At the default speed of 4 and a frame of 0.02 s, the player must have risen by 0.08 in the
    // frame that leaves the ground. Someone who walks off an edge sinks instead and makes no
    // sound.
    if (leavesGround && rise >= _remoteJumpRiseSpeed * Time::Delta()) PlayJump();
}

void PlayerPillEffects::PlayJump() {
    if (IsActive(PillEffect::Jump)) SoundFX::PlayAttached(_jumpSound, transform);
}
