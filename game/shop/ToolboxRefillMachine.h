// Puts new pieces into all toolboxes in it, one at a time. The toolbox shop starts it.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"

class Collider;
class CollisionEventForwarder;
class MeshRenderer;
class ParticleSystem;
class Toolbox;

class ToolboxRefillMachine : public NetworkComponent {
    COMPONENT(ToolboxRefillMachine, NetworkComponent);

public:
    bool HasToolbox() const { return !Toolboxes().empty(); }
    bool IsRunning() const { return _running; }
    bool ServerStartRefill(int pieces); // for each toolbox; false while it is running
    void ServerPour(int pieces);        // as many of the pieces still to come, at once

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnClientStart() override { OnRunningChanged(); }
    void OnDestroy() override { _fallLoop.Stop(); }

private:
    std::vector<Toolbox*> Toolboxes() const;
    Routine Fill(int pieces);
    void OnRunningChanged();
    void RpcStartBulb(float duration);
    void SetBulb(float fill);

    // Set by the template.
    Ref<CollisionEventForwarder> toolboxTrigger;
    Ref<ParticleSystem> refillParticles;
    Sound fallLoopSound;
    Ref<MeshRenderer> _bulbRenderer;
    std::string _bulbFillProperty = "_Fill";
    float fillStartDelay = 0.4f, secondsPerPart = 0.5f;

    Sync<bool> _running{this, &ToolboxRefillMachine::OnRunningChanged};
    int _piecesLeft = 0;
    std::vector<Ref<Collider>> _inTrigger; // a toolbox is in it while one of its colliders is
    SoundHandle _fallLoop;
    Tween _bulb;
};
