// Counts the balls that fall through its ring, for whoever had them last.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/audio/SoundFX.h"

class Collider;
class CollisionEventForwarder;
class UiText;

class BasketballHoop : public NetworkComponent {
    COMPONENT(BasketballHoop, NetworkComponent);

public:
    int Score() const { return score; }

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnClientStart() override { ShowScore(); }

private:
    void OnHoopTriggerEnter(Collider& other);
    void OnScoreChanged(int before, int now);
    void ShowScore();

    // Set in content
    Ref<CollisionEventForwarder> trigger;
    Ref<UiText> scoreText;
    Sound scoreSound;

    Sync<int> score{this, &BasketballHoop::OnScoreChanged};
};
