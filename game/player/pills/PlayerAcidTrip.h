// The acid pill takes a player out of the body. That falls and stays; the player walks on, through all that
// lives, and touches nothing. When the pill has worked the player wakes up where the body lies.
//
// All this happens on the player's own peer. The others see a limp body.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"

class Player;
class RagdollCorpseClone;

class PlayerAcidTrip : public Component {
    COMPONENT(PlayerAcidTrip, Component);

public:
    float eyesClosedHold = 0.6f, wakeSettleDelay = 0.25f;

    bool IsDetached() const { return _detached; }

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override;

private:
    void Begin();
    void Release();
    void ReturnToBody();
    Routine Wake();

    Ref<Player> _player;
    Ref<RagdollCorpseClone> _corpse;
    bool _detached = false;
    RoutineHandle _waking;
};
