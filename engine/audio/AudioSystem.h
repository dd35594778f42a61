// One peer's audio: the sources, the listeners and the listener's room. Once a frame it describes them all to
// the mixer. Only the classes in this folder use it.
#pragma once

#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/ReverbZone.h"
#include "engine/audio/mix/Limiter.h"
#include "engine/audio/mix/Mixer.h"

class AudioDevice;

class AudioSystem {
public:
    AudioSystem();
    ~AudioSystem();
    static AudioSystem& Current();

    Mixer mixer;
    bool paused = false;
    std::vector<AudioListener*> listeners; // active ones, in the order they became active
    std::vector<ReverbZone*> zones;

    void OpenDevice();
    bool HasDevice() const { return _device != nullptr; }
    bool IsHeard() const { return HasDevice() || _record; } // otherwise no samples are needed
    void Record(std::function<void(const float*, int)> listener);

    void Join(AudioSource& source);  // it has something to play
    void Leave(AudioSource& source); // it is gone; whatever still rings can ring out

    void MoveTime(); // while no sound card does
    void Present();

private:
    // A source whose voice is playing or still ringing.
    struct Sounding {
        AudioSource* source; // null once it is gone
        VoiceFrame frame;
    };
    ReverbSettings RoomOf(Vector3 ears) const;
    void Hear(float* stereo, int frames);

    std::vector<Sounding> _sounding;
    Limiter _limiter;
    std::unique_ptr<AudioDevice> _device;
    int64_t _lead = 0; // of the sound card's clock over the game's, in samples
    std::mutex _recordMutex;
    std::function<void(const float*, int)> _record;
};
