#include "game/events/damage/FloodSlips.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/events/damage/LabFlood.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"

COMPONENT_CLASS(FloodSlips) {
    FIELDS(slipChancePerSecond, landTripChance, landTripMinFallSpeed, slipRecoveryGrace, slipSound);
}

void FloodSlips::Update() {
    Player* player = Player::Local();
    if (!player || !player->GetCharacter()) return;
    float chance = ChanceNow(*player->GetCharacter());
    if (chance <= 0 || Time::Now() < _safeUntil || player->IsRagdolled() || player->IsAsleep() ||
        !LabFlood::IsSubmerged(player->WorldPosition()) || Dice().Value() >= chance)
        return;
    _safeUntil = Time::Now() + slipRecoveryGrace;
    player->FallOver();
    SoundFX::PlayNetworkedAt(slipSound, player->WorldPosition());
    Tips::Show("Tip_Slipped");
}

float FloodSlips::ChanceNow(const PlayerCharacter& character) {
    const CharacterState& state = character.GetState();
    if (!state.grounded) {
        _fallSpeed = Max(_fallSpeed, -state.velocity.y);
        return 0;
    }
    if (std::exchange(_fallSpeed, 0.0f) >= landTripMinFallSpeed) return landTripChance;
    return character.IsSprinting() ? 1 - Pow(1 - Clamp01(slipChancePerSecond), Time::Delta()) : 0;
}
