// The audio of one peer: who plays, who listens, in which room. Once a frame it describes all of that to the
// mixer. Only the classes of this folder use it.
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
    std::vector<AudioListener*> listeners; // active ones, in the order they became so
    std::vector<ReverbZone*> zones;

    void OpenDevice();
    bool HasDevice() const { return _device != nullptr; }
    bool IsHeard() const { return HasDevice() || _record; } // else no samples are needed
    void Record(std::function<void(const float*, int)> listener);

    void Join(AudioSource& source);  // it has something to play
    void Leave(AudioSource& source); // it is gone; what rings may ring out

    void MoveTime(); // without a sound card
    void Present();

private:
    // A source whose voice plays or still rings.
    struct Sounding {
        AudioSource* source; // none once it is gone
        VoiceFrame frame;
    };
    ReverbSettings RoomOf(Vector3 ears) const;
    void Hear(float* stereo, int frames);

    std::vector<Sounding> _sounding;
    Limiter _limiter;
    std::unique_ptr<AudioDevice> _device;
    std::mutex _recordMutex;
    std::function<void(const float*, int)> _record;
};
