#include "engine/audio/Recording.h"

#include "engine/audio/mix/Voice.h"

#include <SDL2/SDL.h>
#include <algorithm>
#include <vorbis/vorbisfile.h>

namespace {

constexpr int64_t MaxFrames = int64_t(3600) * 48000;

struct Ogg {
    explicit Ogg(const std::string& path) {
        if (ov_fopen(path.c_str(), &file) != 0) throw std::runtime_error(path + " is not an Ogg Vorbis file");
    }
    ~Ogg() { ov_clear(&file); }
    OggVorbis_File file;
};

struct Wav {
    explicit Wav(const std::string& path) {
        if (!SDL_LoadWAV(path.c_str(), &format, &bytes, &length))
            throw std::runtime_error(path + " cannot be read: " + SDL_GetError());
        if (format.format != AUDIO_S16LSB) {
            SDL_FreeWAV(bytes);
            throw std::runtime_error(path + " has samples that aren't 16-bit");
        }
    }
    ~Wav() { SDL_FreeWAV(bytes); }
    SDL_AudioSpec format;
    Uint8* bytes = nullptr;
    Uint32 length = 0;
};

void SetFormat(const std::string& path, ClipData& data, int frequency, int channels, int64_t frames) {
    if (channels < 1 || channels > 2) throw std::runtime_error(path + " has neither one nor two channels");
    if (frequency < 4000 || frequency > 192000 || frames <= 0 || frames > MaxFrames)
        throw std::runtime_error(path + " has an unusable sample rate or length");
    data.frequency = frequency;
    data.channels = channels;
    data.frames = frames;
}
}

namespace Recording {

void ReadFormat(const std::string& path, ClipData& data) {
    if (path.ends_with(".ogg")) {
        Ogg ogg(path);
        vorbis_info* info = ov_info(&ogg.file, -1);
        SetFormat(path, data, int(info->rate), info->channels, ov_pcm_total(&ogg.file, -1));
    } else {
        Wav wav(path);
        SetFormat(path, data, wav.format.freq, wav.format.channels, wav.length / 2 / wav.format.channels);
    }
}

void ReadSamples(const std::string& path, ClipData& data) {
    data.samples.resize(size_t(data.frames) * size_t(data.channels));
    char* to = reinterpret_cast<char*>(data.samples.data());
    size_t size = data.samples.size() * sizeof(int16_t);

    if (path.ends_with(".wav")) {
        Wav wav(path);
        std::copy_n(wav.bytes, std::min<size_t>(wav.length, size), to);
    } else {
        Ogg ogg(path);
        size_t frameSize = sizeof(int16_t) * size_t(data.channels);
        for (size_t done = 0; done < size;) {
            int section;
            long count =
                ov_read(&ogg.file, to + done, int(std::min<size_t>(size - done, 65536)), 0, 2, 1, &section);
            if (count < 0) continue; // a gap; the data after it can be read
            if (count == 0) break;
            done += size_t(count);
            data.ready.store(int64_t(done / frameSize), std::memory_order_release);
        }
    }
    data.ready.store(data.frames, std::memory_order_release);
}
}
