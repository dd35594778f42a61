// Simulates a day of a crew's life and reports how it sounds to the host. Use it after changing how loud things are:
//
//     build/dev/tools/mix --seed 5 --seconds 600 --folder /tmp/day
//
// Without --seconds, it ends when everyone has gone to sleep. The folder gets WAV files of the whole mix and of each
// mixer group. --event PipeBurstEvent, or another event's id, begins that event after a minute. --minute 0.5 sets how
// many seconds a minute of the facility's clock takes, to get through the day faster.
#include "engine/audio/Audio.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Loudness.h"
#include "engine/audio/WavWriter.h"
#include "engine/objects/GameObject.h"
#include "game/audio/AudioListenerUtil.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/events/EventDirector.h"
#include "game/events/WorldEvent.h"
#include "game/facility/LabAlarm.h"
#include "game/simulations/testing/Worker.h"
#include "tools/Begin.h"

#include <algorithm>
#include <fmt/core.h>
#include <map>

namespace {

// Alarm takes precedence over the other two: Look asks for the work phase only when no LabAlarm is
// running, so an alarm during work is reported apart from work.
enum class Hour { Work, Rest, Alarm };

// The output of one mixer group, or of all
struct Heard {
    std::string name;
    Loudness loudness;
    std::unique_ptr<WavWriter> file;

    Heard(std::string name, const std::string& folder) : name(std::move(name)) {
        // Reads this->name because the parameter of the same name has already been moved from.
        // With an empty folder no file is made, and Add then only measures.
        if (!folder.empty()) file = std::make_unique<WavWriter>(fmt::format("{}/{}.wav", folder, this->name));
    }
    void Add(const float* stereo, int frames) {
        loudness.Add(stereo, frames);
        if (file) file->Add(stereo, frames);
    }
};

// Listens to the host's audio from construction to destruction. The callbacks measure loudness
// while Look labels the time and counts starting sounds, so Look has to follow each frame, and
// Tell comes once the frames are done.
class WorkDay {
public:
    WorkDay(PlayingMember& host, const std::string& folder) : _host(host), _whole("All", folder) {
        _host.Do([&] {
            Audio::Record([this](const float* stereo, int frames) { _whole.Add(stereo, frames); });
            for (const char* path : {"World", "World/Sfx", "World/Ambiance", "Music", "UISfx", "UIVoice"}) {
                auto group = AudioMixer::Main().Groups(fmt::format("Master/{}", path)).front();
                // Each Heard has its own allocation because the listener below keeps a reference
                // to it, which must stay valid when the vector grows.
                Heard& heard = *_groups.emplace_back(std::make_unique<Heard>(group->name, folder));
                group->listener = std::make_shared<const AudioMixerGroup::Listener>(
                    [&heard](const float* stereo, int frames) { heard.Add(stereo, frames); });
            }
        });
    }
    // The callbacks hold this object and its Heard entries, so they are detached before the
    // members are destroyed. This needs the host to be still alive, and it clears the listeners of
    // all groups found under Master.
    ~WorkDay() {
        _host.Do([] {
            Audio::Record(nullptr);
            for (auto& group : AudioMixer::Main().Groups("Master")) group->listener = nullptr;
        });
    }

    // Called after each frame: records which part of the day it was, and which sounds started.
    void Look() {
        _host.Do([&] {
            bool alarm = std::ranges::any_of(GameObject::FindAll<LabAlarm>(), &LabAlarm::IsRunning);
            Hour hour = alarm ? Hour::Alarm : BreakManager::IsWorkPhase() ? Hour::Work : Hour::Rest;
            // Only tenths finished since the last call get the current hour; earlier ones keep
            // theirs. With 11 labels and 12 powers, one label is added. This keeps _hours index
            // for index with the powers of the whole mix.
            _hours.resize(_whole.loudness.Powers().size(), hour);
            for (AudioSource* source : GameObject::FindAll<AudioSource>()) NoteStart(*source);
        });
    }

    void Tell() const {
        fmt::print("{:10}{:>8}{:>8}   of its seconds: {:>6}{:>8}{:>8}\n", "", "LUFS", "minutes", "10 %",
                   "median", "90 %");
        TellHours("work", Hour::Work), TellHours("rest", Hour::Rest), TellHours("alarm", Hour::Alarm);
        for (auto& group : _groups) fmt::print("{:10}{:8.1f}\n", group->name, group->loudness.Integrated());
        fmt::print("{:10}{:8.1f}, true peak {:.1f} dB\n", "all", _whole.loudness.Integrated(),
                   _whole.loudness.TruePeak());
        TellSpeech();
        TellPlays();
    }

private:
    // Detects a start by the clip position falling. A source that isn't playing is stored as
    // INT64_MAX, so any position counts as a start: 1200 on first sight counts, 3120 a frame later
    // doesn't, and a restart at 0 does.
    void NoteStart(const AudioSource& source) {
        // Loops are left out because each jump back to the beginning would look like a new start.
        bool plays = source.IsPlaying() && source.clip && !source.loop;
        int64_t& place = _places.try_emplace(&source, INT64_MAX).first->second;
        // The position is stored before the distance is checked, so a sound that starts out of
        // range isn't counted later when the listener walks up to it.
        int64_t before = std::exchange(place, plays ? source.ClipSample() : INT64_MAX);
        if (!plays || source.ClipSample() >= before || !IsNear(source)) return;
        const std::string& clip = source.clip->name;
        // Variations share the name before '#': "Step#1" and "Step#2" both go under "Step". A name
        // without '#' is used whole, as find then returns npos.
        ++_plays[clip.substr(0, clip.find('#'))][clip];
    }

    // A source with no spatial blend is heard at any distance. Others need an active listener
    // closer than maxDistance, so without a listener they don't count.
    static bool IsNear(const AudioSource& source) {
        const AudioListener* ears = AudioListenerUtil::Active();
        return source.spatialBlend == 0 ||
               (ears &&
                Distance(ears->transform.Position(), source.transform.Position()) < source.maxDistance);
    }

    void TellHours(const char* name, Hour hour) const {
        std::vector<double> tenths;
        std::vector<float> seconds;
        for (size_t i = 0; i < _hours.size(); ++i)
            if (_hours[i] == hour) tenths.push_back(_whole.loudness.Powers()[i]);
        // Powers are averaged over ten tenths before the conversion, since decibels can't be
        // averaged directly. Tenths left over are dropped: 25 give two seconds. As only this
        // hour's tenths were collected, a second may join the end of one period to the start of
        // the next.
        for (size_t i = 0; i + 10 <= tenths.size(); i += 10)
            seconds.push_back(Loudness::ToLufs(std::accumulate(&tenths[i], &tenths[i] + 10, 0.0) / 10));
        if (seconds.empty()) return;
        std::ranges::sort(seconds);
        // Rounds the index down: of 100 sorted seconds, the median is at 0.5 * 99 = 49.5, so index
        // 49.
        auto at = [&](float share) { return seconds[size_t(share * float(seconds.size() - 1))]; };
        fmt::print("{:10}{:8.1f}{:8.1f}   {:>16}{:6.1f}{:8.1f}{:8.1f}\n", name, Loudness::Integrated(tenths),
                   double(seconds.size()) / 60, "", at(0.1f), at(0.5f), at(0.9f));
    }

    // The name must belong to a group attached in the constructor, because the result of the
    // search is dereferenced directly.
    const Heard& Group(std::string_view name) const {
        return **std::ranges::find(_groups, name, [](auto& group) { return group->name; });
    }

    // Sounds before the announcer starts to speak, or during a pause for breath, don't count.
    void TellSpeech() const {
        constexpr float Breath = -30; // LUFS: anything softer is a pause
        std::vector<float> above;     // for each second of speech
        double speech = 0, rest = 0;
        int tenths = 0;
        auto power = [this](const char* group, size_t tenth) {
            return Group(group).loudness.Powers()[tenth];
        };
        for (size_t i = 0; i < _hours.size(); ++i) {
            if (Loudness::ToLufs(power("UIVoice", i)) < Breath) continue;
            speech += power("UIVoice", i);
            // World/Sfx and World/Ambiance aren't added, as they lie below World and would count
            // twice.
            rest += power("World", i) + power("Music", i) + power("UISfx", i);
            // A spoken second is ten loud tenths, not necessarily adjacent ones. Both sums cover
            // the same tenths, so their difference in decibels needs no division by ten. An
            // unfinished last second is dropped.
            if (++tenths % 10 != 0) continue;
            above.push_back(Loudness::ToLufs(speech) - Loudness::ToLufs(rest));
            speech = rest = 0;
        }
        if (above.empty()) return;
        std::ranges::sort(above);
        auto clear = std::ranges::count_if(above, [](float decibels) { return decibels >= 6; });
        fmt::print("announcer {:8.1f}, in {} spoken seconds {:.1f} dB above the rest (median), 6 dB or more "
                   "in {} %\n",
                   Group("UIVoice").loudness.Integrated(), above.size(), above[above.size() / 2],
                   100 * size_t(clear) / above.size());
    }

    void TellPlays() const {
        std::vector<std::pair<int, std::string>> most;
        for (auto& [sound, clips] : _plays) {
            int plays = 0;
            for (auto& [clip, count] : clips) plays += count;
            most.emplace_back(plays, fmt::format("{} ({})", sound, clips.size()));
        }
        // Pairs compare by count first, so the most played come first, and equal counts are in
        // reverse order of name.
        std::ranges::sort(most, std::greater());
        fmt::print("heard most often (number of variations):\n");
        for (size_t i = 0; i < std::min<size_t>(most.size(), 40); ++i)
            fmt::print("{:6}  {}\n", most[i].first, most[i].second);
    }

    PlayingMember& _host;
    Heard _whole;
    std::vector<std::unique_ptr<Heard>> _groups;
    std::vector<Hour> _hours; // for each tenth of a second
    std::map<const AudioSource*, int64_t> _places;
    // From the name before '#' to each full clip name and its number of starts.
    std::map<std::string, std::map<std::string, int>> _plays;
};
}

// Has to run inside the host's Do, like the other uses of the game's instances here. An unknown id
// and a refused event print the same message, and the simulation goes on.
static void Begin(const std::string& event) {
    EventDirector& director = *EventDirector::Instance();
    WorldEvent* found = director.FindEvent(event);
    if (!found || !director.ServerDebugRunExclusive(*found)) fmt::print(stderr, "{} can't begin\n", event);
}

int main(int count, char** values) {
    Begin(count, values,
          "mix [--seed N] [--crew N] [--seconds N] [--folder FOLDER] [--event ID] [--minute SECONDS]: "
          "reports how loud a crew's day is\n");
    // Without --seconds the run still has a limit: 3600 seconds, which at two seconds a minute is
    // 30 hours on the facility's clock.
    int seed = 1, size = 4, seconds = 3600;
    std::string folder, event;
    float minute = 2;
    ReadOptions(count, values, 1,
                {{"--seed", &seed},
                 {"--crew", &size},
                 {"--seconds", &seconds},
                 {"--folder", &folder},
                 {"--event", &event},
                 {"--minute", &minute}});
    PlayerCrew crew(size, "content", uint32_t(seed));
    crew.Host().Do([] { Audio::Record([](const float*, int) {}); }); // sounds are only produced if somebody listens
    auto areThere = [&] {
        for (size_t i = 0; i < size_t(size); ++i)
            if (!crew[i].HasWorld()) return false;
        return true;
    };
    crew.RunUntil(areThere, 90);
    // 25 frames of 0.04 seconds make the one second that the loop below counts on.
    crew.frameSeconds = 0.04;
    crew.Host().Do([&] {
        DayClock& clock = *BreakManager::Clock();
        // Sets the field through reflection, by its offset in the clock. Copy reads from a float,
        // so the field has to be one too; if no field has this name, the clock keeps its pace.
        for (const Type::Field& field : clock.GetClass().Fields())
            if (field.name == std::string_view("realSecondsPerInGameMinute"))
                field.type().Copy(reinterpret_cast<char*>(&clock) + field.offset, &minute);
    });
    std::vector<Worker*> workers;
    for (size_t i = 0; i < size_t(size); ++i)
        workers.push_back(&Worker::Begin(crew[i], uint32_t(seed + int(i))));

    // Created after the worlds have loaded, so the loading isn't measured, and declared after the
    // crew, so it is destroyed while the host still exists.
    WorkDay day(crew.Host(), folder);
    for (int second = 0; second < seconds; ++second) {
        for (int frame = 0; frame < 25; ++frame) crew.Frame(), day.Look();
        // Checked once a simulated second, after its frames, so the report includes the second in
        // which the summary appeared.
        if (crew.Host().Do([] { return ShiftSummaryManager::Instance()->IsPresented(); })) break;
        if (second == 60 && !event.empty()) crew.Host().Do([&] { Begin(event); });
        // Progress goes to stderr, which keeps stdout for the report. It reads the first worker,
        // so the crew needs at least one member.
        if (second % 60 == 0) fmt::print(stderr, "{} min: {}\n", second / 60, workers[0]->Doing());
    }
    day.Tell();
}
