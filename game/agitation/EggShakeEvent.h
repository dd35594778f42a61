// Makes the egg shake: first a warning, then the blow. The server breaks its shell, one piece at a time, and every peer
// sees and hears it. There is one per scene.
//
//     if (EggShakeEvent* shake = EggShakeEvent::Instance()) co_await shake->ServerTelegraphDamage();
#pragma once

#include "engine/math/Curve.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "engine/objects/SceneEvent.h"
#include "engine/objects/Singleton.h"
#include "game/audio/SoundFX.h"

class EggMeshGenerator;
class EggShellManager;
class EggShellSync;
class EggTerrainSync;
class ParticleSystem;

class EggShakeEvent : public Component, public Singleton<EggShakeEvent> {
    COMPONENT(EggShakeEvent, Component);

public:
    enum class Severity : uint8_t { Telegraph, Lurch };

    static Event<float, float>& LightsShaken(); // how much, from 0 to 1, and for how many seconds

    // On the server.
    Routine ServerTelegraphDamage(); // lasts as long as the warning
    void ServerLurch();

    // On every peer: picture and sound.
    void Play(Severity severity);
    void PlayTelegraph();
    void PlayLurch();

protected:
    void Awake() override;

private:
    Routine ServerLurchDamage();
    Routine Split(int count, float seconds, float delay);
    Routine Peel(int count, float seconds);
    Routine Trickle(std::vector<int> ids, float seconds, std::function<void(int)> act);
    void Shake(float magnitude, float in, float out) const;
    void Call(const Sound& sound) const;

    // Set in the scene.
    float magnitude = 6, roughness = 6, fadeIn = 0.2f, fadeOut = 1.5f; // of the blow
    float telegraphMagnitude = 0.6f, telegraphDuration = 2;
    int splitCount = 10;
    float splitThreshold = 0; // chunks up to this area come loose instead
    int telegraphSplitCount = 3;
    float telegraphSplitsDuration = 0.6f;
    int peelCount = 25;
    Ref<EggTerrainSync> terrainSync;
    float lurchHealAmount = 0;
    Ref<ParticleSystem> dustParticles;
    int dustBurst = 400;
    float dustDuration = 1.5f;
    Curve dustEmissionCurve = Curve::EaseInOut({0, 1}, {1, 0});
    Sound creatureTelegraphSound, creatureFireSound;
    float splitsDuration = 0.8f, midGap = 0.2f, peelsDuration = 1.2f;
    float telegraphLightFlicker = 0.35f, lurchLightFlicker = 1;
    SceneEvent onTelegraph, onFire;
    Ref<EggShellSync> shellSync;
    Ref<EggMeshGenerator> egg;

    Ref<EggShellManager> _shell;
    RoutineHandle _dust;
};
