// Rotating lamps, a pulsing picture and a siren, on this peer, until End is called. It is mounted on a wall, facing
// the room.
#pragma once

#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

class Light;
class PostVolume;

class LabAlarm : public Component {
    COMPONENT(LabAlarm, Component);

public:
    bool IsRunning() const { return _running && !_stopping; }
    void Begin(const Sound& siren = nullptr); // empty: its own
    void End();                               // fades out

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override { _loop.Stop(); }

private:
    void Switch(bool on);
    void TryStartSiren();

    // Set in the scene.
    std::vector<Ref<Light>> spotlights;
    float intensity = 1000;
    float fadeIn = 0.5f, fadeOut = 0.6f;
    float rotationSpeed = 180;
    Ref<PostVolume> volume;
    float volumeWeightMin = 0.5f, volumeWeightMax = 1, volumePulseHz = 1;
    Sound alarmLoop;

    Vector3 _room; // the direction away from the wall
    bool _running = false, _stopping = false;
    float _env = 0; // the current intensity
    float _sinePhase = 0;
    SoundHandle _loop;
    Sound _playingSiren;
    bool _sirenFading = false;
};
