/*
 * Speaks English text with flite and returns the samples from the first to the last spoken sound,
 * leaving out the pauses before and after. The voice is made at the first call and kept from then
 * on; a mutex lets one call at a time use it.
 */
#include "engine/audio/Speech.h"

#include <flite/flite.h>
#include <memory>
#include <mutex>

extern "C" cst_voice* register_cmu_us_slt(const char* folder);

namespace {

constexpr float Slowness = 1.06f; // how much slower than usual it speaks

cst_voice& TheVoice() {
    static cst_voice& voice = []() -> cst_voice& {
        flite_init();
        cst_voice* made = register_cmu_us_slt(nullptr);
        feat_set_float(made->features, "duration_stretch", Slowness);
        return *made;
    }();
    return voice;
}
}

std::vector<float> Speak(const std::string& text) {
    static std::mutex oneAtATime;
    std::lock_guard lock(oneAtATime);
    std::unique_ptr<cst_utterance, void (*)(cst_utterance*)> spoken(
        flite_synth_text(text.c_str(), &TheVoice()), &delete_utterance);
    if (!spoken) return {};
    float start = -1, end = 0, last = 0; // of the first and the last sound
    for (const cst_item* phone = relation_head(utt_relation(spoken.get(), "Segment")); phone;
         phone = item_next(phone)) {
        float phoneEnd = item_feat_float(phone, "end");
        if (item_name(phone) != std::string_view("pau")) {
            // Segments carry only their ends, so a sound starts where the one before it ended.
            // After a pause up to 0.2 s, `start` is 0.2, which is sample 3200.
            if (start < 0) start = last;
            end = phoneEnd;
        }
        last = phoneEnd;
    }
    const cst_wave* wave = utt_wave(spoken.get());
    std::vector<float> samples;
    for (int i = int(start * SpeechRate); i < std::min(wave->num_samples, int(end * SpeechRate)); ++i)
        samples.push_back(float(wave->samples[i]) / 32768);
    return samples;
}
