// The acid pill takes players out of their bodies. The body falls down and stays there; the player walks on, passes
// through everything alive, and touches nothing. When the pill wears off, the player wakes up in the body.
//
// All of this happens on the player's own peer. The others see a limp body.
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
