#include "engine/audio/AudioClip.h"

#include "engine/audio/AudioSystem.h"
#include "engine/audio/Recording.h"
#include "engine/audio/SoundRecipe.h"
#include "engine/base/Log.h"
#include "engine/jobs/Workers.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <filesystem>

namespace {

constexpr float StreamedFrom = 30; // seconds

struct Clips {
    std::unordered_map<std::string, std::shared_ptr<AudioClip>> byPath;
    std::vector<std::weak_ptr<AudioClip>> all;
};
PeerLocal<Clips> s_clips;
}

std::shared_ptr<ClipData> AudioClip::EmptyData() const {
    auto data = std::make_shared<ClipData>();
    data->frequency = frequency;
    data->channels = channels;
    data->frames = samples;
    return data;
}

std::shared_ptr<const ClipData> AudioClip::MakeData() const {
    std::shared_ptr<ClipData> data = EmptyData();
    _make(*data);
    return data;
}

std::shared_ptr<const ClipData> AudioClip::Data() const {
    std::shared_ptr<ClipData> data = _data.lock();
    if (!data) _data = data = EmptyData();
    if (!isStreamed) _kept = data;

    AudioSystem& system = AudioSystem::Current();
    if (data->isComing || !system.IsHeard()) return data;
    data->isComing = true;
    // The worker only keeps the samples alive while somebody wants them.
    auto make = [make = _make, name = name, weak = std::weak_ptr(data)] {
        std::shared_ptr<ClipData> wanted = weak.lock();
        if (!wanted) return;
        try {
            make(*wanted);
        } catch (const std::exception& error) {
            wanted->failed = true;
            LogError("[AudioClip] '{}' cannot be loaded: {}", name, error.what());
        }
    };
    if (system.HasDevice())
        BackgroundWork::Enqueue(std::make_shared<BackgroundWork>(make));
    else
        make();
    return data;
}

void AudioClip::LoadData() { _kept = std::const_pointer_cast<ClipData>(Data()); }

bool AudioClip::CanBegin() const {
    std::shared_ptr<ClipData> data = _data.lock();
    return !data || !data->isComing || data->failed || data->ready > 0;
}

AudioClip::DataState AudioClip::State() const {
    std::shared_ptr<ClipData> data = _data.lock();
    if (!data) return DataState::Unloaded;
    if (data->failed) return DataState::Failed;
    bool isReady = data->ready == data->frames || isStreamed || !data->isComing;
    return isReady ? DataState::Loaded : DataState::Loading;
}

std::vector<std::shared_ptr<AudioClip>> AudioClip::All() {
    std::vector<std::shared_ptr<AudioClip>> all;
    std::erase_if(s_clips->all, [](auto& clip) { return clip.expired(); });
    for (auto& clip : s_clips->all) all.push_back(clip.lock());
    return all;
}

std::shared_ptr<AudioClip> LoadAsset(const Json& source, const AudioClip*) {
    std::string path = source.IsText() ? source.AsText() : "";
    if (!path.empty())
        if (auto known = s_clips->byPath.find(path); known != s_clips->byPath.end()) return known->second;

    // "Sounds/Step#3": the file and the variation.
    size_t mark = path.find('#');
    std::string file = path.empty() ? "" : Assets::FindFile(path.substr(0, mark), {".json", ".ogg", ".wav"});
    if (source.IsText() && file.empty()) return nullptr;

    auto clip = std::make_shared<AudioClip>();
    clip->name = std::filesystem::path(path).filename();
    if (source.IsText() && !file.ends_with(".json")) {
        ClipData format;
        try {
            Recording::ReadFormat(file, format);
        } catch (const std::runtime_error& error) {
            throw JsonError(error.what());
        }
        clip->samples = format.frames;
        clip->channels = format.channels;
        clip->frequency = format.frequency;
        clip->_make = [file](ClipData& data) { Recording::ReadSamples(file, data); };
    } else {
        auto recipe = source.IsText() ? SoundRecipe::Load(file) : std::make_shared<SoundRecipe>(source);
        uint32_t variation = mark == std::string::npos ? 0 : uint32_t(std::atoi(path.c_str() + mark + 1));
        clip->samples = recipe->Frames();
        clip->channels = recipe->Channels();
        clip->frequency = SampleRate;
        clip->_make = [recipe, variation](ClipData& data) { recipe->Render(variation, data); };
    }
    clip->isStreamed = clip->Length() > StreamedFrom;

    if (!path.empty()) {
        s_clips->byPath[path] = clip;
        Assets::Remember(clip.get(), path);
    }
    s_clips->all.push_back(clip);
    return clip;
}
