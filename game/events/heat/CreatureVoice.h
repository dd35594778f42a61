// The calls of what lives in the egg: from time to time, more often the more agitated it is, and in response to anyone
// who digs where it hurts. The server decides, every peer hears them.
#pragma once

#include "engine/objects/Event.h"
#include "game/audio/SoundFX.h"

class EggMeshGenerator;

enum class CreatureCall { Ambient, Reaction };

class CreatureVoice : public Component {
    COMPONENT(CreatureVoice, Component);

public:
    static Event<CreatureCall, Vector3>& ServerCalled(); // and where from

    void ServerReact(); // startled; never twice in a row

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    void Call(const Sound& sound, CreatureCall kind);

    // Set in the scene
    Sound ambientVoice, reactionVoice;
    Ref<EggMeshGenerator> egg;
    Vector2 calmInterval{24, 45}, rousedInterval{7, 15}; // seconds between calls
    float minFocusToReact = 0.35f;                       // how hot a place must be
    float reactionCooldown = 9, ambientHushAfterReaction = 6;

    double _nextAmbient = 0, _nextReaction = 0;
};
