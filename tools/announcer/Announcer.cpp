// Gives the announcer a voice. Reads out each line of Data/pa in English, with the texts from Data/lang, and writes its
// recording to Audio/PA and the times of its sentences to Data/pa_timings:
//
//     build/dev/tools/announcer
//
// Run it from the project's folder after adding or changing a line. Lines with an .ogg or .wav file, and their timings,
// are left alone.
#include "engine/audio/Speech.h"
#include "engine/data/Files.h"
#include "engine/data/Unicode.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/broadcast/PAScript.h"
#include "game/words/LocalizationManager.h"
#include "tools/Begin.h"

#include <filesystem>
#include <fmt/core.h>
#include <set>

namespace {

constexpr float Breath = 0.35f; // seconds between sentences,
constexpr float Effect = 0.6f;  // and before the last one
constexpr float Ending = 0.25f; // after it

void Write(const std::string& path, const std::string& text) {
    ReplaceFile(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

// A machine's voice over a bad loudspeaker. Returns the times of its sentences.
std::string Record(const std::string& clip, const std::string& text) {
    std::u16string letters = ToUtf16(text);
    std::vector<int> ends = ObjectiveBanner::SentenceEnds(letters);
    std::string layers, rows;
    float time = 0;
    for (size_t i = 0; i < ends.size(); ++i) {
        size_t from = i > 0 ? size_t(ends[i - 1]) : 0;
        std::string sentence = ToUtf8(std::u16string_view(letters).substr(from, size_t(ends[i]) - from));
        sentence.erase(sentence.find_last_not_of(" \n") + 1);
        float length = float(Speak(sentence).size()) / SpeechRate;
        layers += fmt::format(
            R"(        {{"speech": {}, "at": {:.2f}, "drive": 0.3, "tremolo": 0.25, "tremoloRate": 62}},)"
            "\n",
            Json(sentence).Dump(), time);
        rows += fmt::format("{}[{}, {:.2f}, {:.2f}]", i > 0 ? ", " : "", ends[i], time, time + length);
        time += length + (i + 1 == ends.size() ? Ending : i + 2 == ends.size() ? Effect : Breath);
    }
    Write("content/" + PAScript::ClipResourcePath(clip) + ".json", fmt::format(R"({{
    "length": {:.2f},
    "loudness": -20,
    "highPass": 320,
    "lowPass": 3800,
    "layers": [
{}        {{"noise": "pink", "volume": -38}},
        {{"noise": "white", "decay": 0.02, "volume": -24}}
    ]
}}
)",
                                                                               time, layers));
    return "[" + rows + "]";
}
}

int main(int count, char** values) {
    Begin(count, values,
          "announcer: records the announcer's lines after some were added or changed\n");
    ReadOptions(count, values, 1, {});
    Peer peer({.name = "announcer"});
    Peer::Scope scope(peer);
    peer.Start();
    const LocalizationManager& words = *LocalizationManager::Instance();
    const std::string timingsFile = "content/Data/pa_timings.json";
    const Json before = std::filesystem::exists(timingsFile) ? Json::Load(timingsFile) : Json();
    std::string timings;
    std::set<std::string> clips;
    for (const PAAnnouncementDef& announcement : PAScript::Instance().announcements)
        for (const PAOccurrence& occurrence : announcement.occurrences)
            for (const auto& option : occurrence.options)
                for (const PALine& line : option) {
                    if (line.key.empty() || !clips.insert(line.ClipName()).second) continue;
                    if (!LocalizationManager::Has(line.key)) {
                        fmt::print(stderr, "{} has no text in lang.csv\n", line.key);
                        return 1;
                    }
                    const std::string& clip = line.ClipName();
                    bool isRecorded =
                        !Assets::FindFile(PAScript::ClipResourcePath(clip), {".ogg", ".wav"}).empty();
                    if (isRecorded && !before.Find(clip)) continue;
                    timings +=
                        fmt::format("{}    \"{}\": {}", timings.empty() ? "" : ",\n", clip,
                                    isRecorded ? before[clip].Dump()
                                               : Record(clip, words.GetText(line.key, nullptr, "ENGLISH")));
                }
    Write(timingsFile, "{\n" + timings + "\n}\n");
    fmt::print("{} lines\n", clips.size());
}
