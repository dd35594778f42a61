/*
 * Counts a basket on the server when a loose ball enters the trigger without rising, and credits
 * the ball's last thrower. The synced score then calls OnScoreChanged, which updates the text and
 * plays the sound.
 */
#include "game/arcade/prizes/BasketballHoop.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/ui/canvas/UiText.h"
#include "game/arcade/prizes/Basketball.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/facility/CollisionEventForwarder.h"
#include "game/services/Achievements.h"

COMPONENT_CLASS(BasketballHoop) { FIELDS(trigger, scoreText, scoreSound); }

void BasketballHoop::OnEnable() {
    if (trigger)
        trigger->OnTriggerEnterEvent.Add(this, [this](Collider& other) { OnHoopTriggerEnter(other); });
}
void BasketballHoop::OnDisable() {
    if (trigger) trigger->OnTriggerEnterEvent.Remove(this);
}

void BasketballHoop::OnHoopTriggerEnter(Collider& other) {
    const auto* ball = IsServer() ? other.gameObject.GetInParents<Basketball>() : nullptr;
    // A ball still in someone's hand doesn't count, so reaching into the ring scores nothing.
    if (!ball || ball->holder || (other.Body() && other.Body()->Velocity().y > 0)) return; // from below
    score = score + 1;
    uint64_t thrower = ball->LastThrowerSteamId();
    // A ball that no player has picked up still raises the score, but there is nobody to credit.
    if (thrower == 0) return;
    ShiftSummaryManager::ServerReportWork(thrower, WorkCategory::Basket, 1);
    Achievements::ServerAddStat(thrower, "BASKETS_SCORED", 1);
}

void BasketballHoop::OnScoreChanged(int before, int now) {
    ShowScore();
    // Only a rise makes a sound, so a score set back just changes the text.
    if (before < now) SoundFX::PlayAt(scoreSound, (trigger ? trigger->transform : transform).Position());
}

void BasketballHoop::ShowScore() {
    if (scoreText) scoreText->text = std::to_string(score);
}
