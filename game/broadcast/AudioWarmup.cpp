#include "game/broadcast/AudioWarmup.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/audio/SoundDefinition.h"
#include "game/broadcast/PAScript.h"

#include <algorithm>

COMPONENT_CLASS(AudioWarmup) {}

namespace {
constexpr double BootDelay = 1.5; // real seconds
constexpr int64_t Megabyte = 1 << 20;

struct State {
    float progress = 0;
    bool isComplete = false;
};
PeerLocal<State> s_state;

StartUp s_boot(StartUp::HiddenObjects, "AudioWarmup", [] {
    if (Peer::Current().options.headless) return;
    GameObject& object = GameObject::Create("[AudioWarmup]");
    object.Persist();
    object.Add<AudioWarmup>();
});

int64_t SizeOf(const AudioClip& clip) { return clip.samples * clip.channels * 2; }
}

float AudioWarmup::Progress() { return s_state->progress; }
bool AudioWarmup::IsComplete() { return s_state->isComplete; }

AudioWarmup::Clips AudioWarmup::CollectClips(bool withAnnouncer) {
    Clips clips;
    for (const auto& sound : SoundFXRegistry::Instance()->Sounds())
        clips.insert(clips.end(), sound->clips.begin(), sound->clips.end());
    for (auto& clip : AudioClip::All()) clips.push_back(clip);
    if (withAnnouncer)
        for (const std::string& name : PAScript::Instance().AllClipNames())
            clips.push_back(PAScript::ClipFor(name));
    std::erase_if(clips, [](auto& clip) { return !clip || clip->isStreamed; });
    std::stable_sort(clips.begin(), clips.end(), [](auto& a, auto& b) { return SizeOf(*a) < SizeOf(*b); });
    return clips;
}

Routine AudioWarmup::WarmUp() {
    co_await RealSeconds{BootDelay};
    const SoundFXRegistry* registry = SoundFXRegistry::Instance();
    if (!registry) co_return;
    const WarmUpSettings settings = registry->warmUp;
    Clips clips = settings.enabled ? CollectClips(settings.paClips) : Clips(), loading;
    int64_t spent = 0;
    int warmed = 0, overBudget = 0;
    for (size_t i = 0; i < clips.size(); ++i) {
        s_state->progress = float(i) / float(clips.size());
        int64_t size = SizeOf(*clips[i]);
        bool fits =
            size <= settings.clipCapMB * Megabyte && spent + size <= settings.memoryBudgetMB * Megabyte;
        overBudget += !fits;
        if (!fits || clips[i]->State() != AudioClip::DataState::Unloaded) continue;
        ++warmed;
        clips[i]->LoadData();
        spent += size;
        loading.push_back(clips[i]);
        while (int(loading.size()) >= Max(1, settings.concurrentLoads)) {
            std::erase_if(loading, [](auto& clip) { return clip->State() != AudioClip::DataState::Loading; });
            if (int(loading.size()) >= Max(1, settings.concurrentLoads)) co_await NextFrame{};
        }
    }
    *s_state = {1, true};
    LogInfo("[AudioWarmup] Warmed {} clips ({:.1f} MB), {} over budget", warmed,
            double(spent) / double(Megabyte), overBudget);
}
