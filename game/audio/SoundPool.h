// The voices behind SoundFX, and who gets one. Each plays a sound at its place until the sound ends or is stopped.
#pragma once

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/math/Curve.h"
#include "game/audio/SoundFX.h"

#include <optional>
#include <vector>

class SoundPool : public Component {
    COMPONENT(SoundPool, Component);

public:
    struct Voice {
        AudioSource* source = nullptr;
        Sound def; // null: the voice is free
        Ref<GameObject> follow;
        bool isFollowing = false, isLoop = false;
        int generation = 1;
        double pendingDeadline = 0; // by when the clip must be loaded; 0 if nothing waits for it
        float pendingStartTime = 0;
        float fadeFrom = 0, fadeSeconds = 0, fadeElapsed = 0; // fading out while the seconds are above 0

        bool IsHeld() const { return Audio::IsPaused() && !source->ignoreListenerPause; }
        bool IsPlaying() const { return source->IsPlaying() || pendingDeadline > 0 || IsHeld(); }
    };
    // Where a sound is heard.
    struct Place {
        const GameObject* target = nullptr;
        std::optional<Vector3> position;
    };

    static SoundPool& Get();                       // created on first use
    static Voice* Find(const SoundHandle& handle); // null if its sound is over
    static bool IsOutOfHearing(Vector3 point, float maxDistance);

    // Both return an empty handle if nothing starts.
    SoundHandle PlayOneShot(const Sound& def, Place place, float pitch, float volume, float startTime);
    SoundHandle PlayLoop(const Sound& def, Place place, float pitch, float startTime);
    void Stop(Voice& voice);

protected:
    void Awake() override;
    void Update() override;

private:
    Voice* Allocate(int priority);
    Voice* RoomAmongLoops();
    bool MakesRoomForCopy(const Sound& def, std::optional<Vector3> point);
    SoundHandle Configure(Voice& voice, const Sound& def, Place place, bool loop, float pitch,
                          float startTime, float volume);
    void Begin(Voice& voice, float startTime);
    void Release(Voice& voice);
    void ReportFull() const;

    std::vector<Voice> _voices;
    bool _reportedFull = false;
};
