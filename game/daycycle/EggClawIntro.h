// A giant claw lowers the egg onto its stand when a new world's first shift begins. The whole animation depends on the
// time of the landing, which the server sends, so that all peers see the same, and late joiners see the rest of it. For
// a party, the same claw brings the egg a hat.
#pragma once

#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"
#include "game/audio/SoundFX.h"

class EggClawIntro : public Component, public Singleton<EggClawIntro> {
    COMPONENT(EggClawIntro, Component);

public:
    static float SecondsUntilTouchdown(); // from the beginning of a delivery; 0 if there is no claw
    static Event<>& Landed();             // on each peer, when it sees the landing
    static bool IsPlaying();              // while it brings the egg and leaves; not for a hat
    void PlayHatDelivery();               // on this peer

protected:
    void Awake() override;
    void Update() override;

private:
    // Heights above their resting places, angles in degrees
    struct Pose {
        float cargo = 0, claw = 0;
        float spin = 0, swing = 0;
        float jaws = 0; // 0 closed, 1 open
    };
    void GatherEgg();
    Pose At(float time) const;
    void Take(const Pose& pose);
    void Sound(float before, float now);
    void Land();

    // Set in the scene
    Ref<GameObject> _eggRoot, _clawRig, _swingPivot;
    Ref<GameObject> _hatCargo; // at its final place
    std::vector<Ref<GameObject>> _fingers;
    ::Sound _descendSound, _openSound, _landSound, _retractSound;

    float _eggRestY = 0, _hatRestY = 0, _clawRestY = 0;
    double _hatLanding = 0; // in GameTime; 0: no hat is on its way
    float _time = -1;       // in the current delivery; negative if there is none
};
