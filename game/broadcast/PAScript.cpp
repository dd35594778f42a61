#include "game/broadcast/PAScript.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"
#include "game/broadcast/PAHistory.h"
#include "game/day/Day.h"

#include <algorithm>

DESCRIBE_RECORD(PALine, key, clip, pause, hold, tail)
DESCRIBE_RECORD(PAScheduleEntry, at, day, fromDay, untilDay)
DESCRIBE_RECORD(PAScript, defaultPause, defaultHold, defaultTail, leadIn, leadInPause, leadInMinQuiet,
                announcements)

// "requires" is a keyword, so the field's name isn't the file's.
#define GATE_FIELDS {"requires", offsetof(Self, needs), &TypeOf<std::vector<std::string>>}, FIELD_ENTRY(chill)

const Type& DescribeType(const PAOccurrence*) {
    using Self = PAOccurrence;
    static const Type::Field fields[] = {GATE_FIELDS};
    static const Type& type = MakeRecordType("PAOccurrence", sizeof(Self), fields);
    return type;
}

const Type& DescribeType(const PAAnnouncementDef*) {
    using Self = PAAnnouncementDef;
    static const Type::Field fields[] = {
        FIELD_ENTRY(id) GATE_FIELDS FIELD_ENTRY(leadIn) FIELD_ENTRY(leadInPause) FIELD_ENTRY(schedule)
            FIELD_ENTRY(idle) FIELD_ENTRY(important) FIELD_ENTRY(within) FIELD_ENTRY(noMusicDuck)
                FIELD_ENTRY(tip) FIELD_ENTRY(waypoints) FIELD_ENTRY(occurrences)};
    static const Type& type = MakeRecordType("PAAnnouncementDef", sizeof(Self), fields);
    return type;
}

namespace {

using Segments = std::vector<PAScript::Segment>;

PALine ReadLine(const Json& json) {
    PALine line;
    if (json.IsText())
        line.key = json.AsText();
    else if (!json.IsNull())
        TypeOf<PALine>().ReadJson(json, &line, {});
    return line;
}

PAScript ReadScript(const std::string& file) {
    Json json = Json::Load(file);
    PAScript script;
    TypeOf<PAScript>().ReadJson(json, &script, {});
    for (size_t i = 0; i < script.announcements.size(); ++i) {
        auto& occurrences = script.announcements[i].occurrences;
        for (size_t k = 0; k < occurrences.size(); ++k)
            for (const Json& option :
                 json["announcements"].Elements()[i]["occurrences"].Elements()[k]["options"].Elements()) {
                auto& lines = occurrences[k].options.emplace_back();
                for (const Json& line : option.Elements()) lines.push_back(ReadLine(line));
            }
    }
    return script;
}

// Malformed rows would type the text at the wrong moments, so their clip counts as one without segments.
Segments ReadSegments(const Json& rows) {
    Segments segments;
    for (const Json& row : rows.Elements()) {
        bool isWhole =
            row.IsList() && row.Elements().size() == 3 &&
            std::all_of(row.Elements().begin(), row.Elements().end(), [](auto& n) { return n.IsNumber(); });
        if (!isWhole) return {};
        segments.push_back({RoundToInt(float(row.Elements()[0].AsReal())), float(row.Elements()[1].AsReal()),
                            float(row.Elements()[2].AsReal())});
    }
    return segments;
}

// Reads a file in Data, if it exists and is valid.
template <class Function>
void ReadData(const char* name, bool mustExist, Function read) {
    std::string file = Assets::FindFile(std::string("Data/") + name, {".json"});
    if (file.empty()) {
        if (mustExist) LogError("[PA] no script at Resources/Data/{}.json", name);
        return;
    }
    try {
        read(file);
    } catch (const JsonError& error) {
        LogError("[PA] Resources/Data/{}.json is malformed: {}", name, error.what());
    }
}

struct Loaded {
    PAScript script;
    OrderedMap<std::string, Segments> timings;
    std::vector<std::string> missingClips;

    Loaded() {
        ReadData("pa", true, [this](const std::string& file) { script = ReadScript(file); });
        ReadData("pa_timings", false, [this](const std::string& file) {
            Json json = Json::Load(file);
            for (auto& [clip, rows] : json.GetMembers())
                if (rows.IsList()) timings[clip] = ReadSegments(rows);
        });
    }
};
PeerLocal<Loaded> s_loaded;
}

// When something is said

bool PAGate::RequirementsMet() const {
    if (chill && *chill != Day::IsChill()) return false;
    return std::all_of(needs.begin(), needs.end(),
                       [](auto& id) { return id.empty() || PAHistory::TimesSaid(id) > 0; });
}

PAAnnouncementDef::Next PAAnnouncementDef::EligibleIndexFor(int position) const {
    int count = int(occurrences.size()), first = Clamp(position, 0, count - 1);
    for (int i = Max(first, 0); i < count; ++i)
        if (occurrences[size_t(i)].RequirementsMet()) return {i, i == first};
    return {-1, false};
}

int PAScheduleEntry::MinuteOfDay() const {
    int hour = -1, minute = -1, length = 0;
    if (at.empty()) return -1;
    if (std::sscanf(at.c_str(), "%d:%d%n", &hour, &minute, &length) == 2 && size_t(length) == at.size() &&
        hour >= 0 && hour < 24 && minute >= 0 && minute < 60)
        return hour * 60 + minute;
    LogError("[PA] Schedule time '{}' isn't HH:MM", at);
    return -1;
}

bool PAScheduleEntry::AppliesToDay(int number) const {
    if (day) return number == *day;
    return !(fromDay && number < *fromDay) && !(untilDay && number > *untilDay);
}

// The script

const PAScript& PAScript::Instance() { return s_loaded->script; }

const PAAnnouncementDef* PAScript::Find(std::string_view id) const {
    auto found =
        std::find_if(announcements.begin(), announcements.end(), [&](auto& each) { return each.id == id; });
    return id.empty() || found == announcements.end() ? nullptr : &*found;
}

std::vector<const PAAnnouncementDef*> PAScript::Idle() const {
    std::vector<const PAAnnouncementDef*> idle;
    for (auto& each : announcements)
        if (each.idle) idle.push_back(&each);
    return idle;
}

std::vector<const PAAnnouncementDef*> PAScript::Scheduled() const {
    std::vector<const PAAnnouncementDef*> scheduled;
    for (auto& each : announcements)
        if (!each.schedule.empty()) scheduled.push_back(&each);
    return scheduled;
}

const std::string& PAScript::LeadInFor(const PAAnnouncementDef& announcement) const {
    return announcement.leadIn ? *announcement.leadIn : leadIn;
}

float PAScript::LeadInPauseFor(const PAAnnouncementDef& announcement) const {
    return announcement.leadInPause.value_or(leadInPause);
}

std::vector<std::string> PAScript::AllClipNames() const {
    OrderedMap<std::string, bool> names;
    names[leadIn];
    for (auto& announcement : announcements) {
        names[announcement.leadIn.value_or("")];
        for (auto& occurrence : announcement.occurrences)
            for (auto& option : occurrence.options)
                for (const PALine& line : option) names[line.ClipName()];
    }
    names.Erase("");
    std::vector<std::string> all;
    for (auto& [name, _] : names) all.push_back(name);
    return all;
}

std::shared_ptr<AudioClip> PAScript::ClipFor(const std::string& name) {
    if (name.empty()) return nullptr;
    auto& missing = s_loaded->missingClips;
    if (std::find(missing.begin(), missing.end(), name) != missing.end()) return nullptr;
    auto clip = Assets::Load<AudioClip>(ClipResourcePath(name));
    if (!clip) {
        LogInfo("[PA] no recording named '{}', subtitle only", name);
        missing.push_back(name);
    }
    return clip;
}

const std::vector<PAScript::Segment>& PAScript::SegmentsFor(const std::string& clip) {
    static const Segments none;
    const Segments* segments = s_loaded->timings.Find(clip);
    return segments ? *segments : none;
}
