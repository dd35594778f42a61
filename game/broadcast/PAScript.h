// Everything that the announcer can say: content/Data/pa.json.
//
//     {"id": "BreakTime", "important": true, "occurrences": [
//       {"options": [["PA_BreakTime_1"]]},                         // the first time
//       {"options": [["PA_BreakTime_2A"], ["PA_BreakTime_2B"]]}]}  // from then on, one of these
//
// An option is a list of lines. A line names its text and its recording, content/Audio/PA/PA_BreakTime_1; both
// come from build/dev/tools/announcer, which also notes when each sentence is spoken, in Data/pa_timings.
#pragma once

#include "engine/audio/AudioClip.h"
#include "engine/data/Type.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

// One spoken line. In the file it can be just its key.
struct PALine {
    std::string key, clip;                  // without a key it is only heard; the clip defaults to the key
    std::optional<float> pause, hold, tail; // seconds; otherwise the script's

    const std::string& ClipName() const { return clip.empty() ? key : clip; }
    bool IsEmpty() const { return key.empty() && clip.empty(); }
    RECORD(PALine);
};

// What must be true before something is said.
struct PAGate {
    std::vector<std::string> needs; // announcements that this world has heard: "requires"
    std::optional<bool> chill;      // only in worlds with, or without, that mode

    bool RequirementsMet() const;
};

struct PAOccurrence : PAGate {
    std::vector<std::vector<PALine>> options;
    RECORD(PAOccurrence);
};

struct PAScheduleEntry {
    std::string at; // "HH:MM"
    std::optional<int> day, fromDay, untilDay;

    int MinuteOfDay() const; // -1 if `at` isn't a time
    bool AppliesToDay(int number) const;
    RECORD(PAScheduleEntry);
};

struct PAAnnouncementDef : PAGate {
    std::string id;
    std::optional<std::string> leadIn; // the chime; "" for none
    std::optional<float> leadInPause;
    std::vector<PAScheduleEntry> schedule;
    bool idle = false;                     // to fill the silence with
    bool important = false;                // cuts off what is being said
    std::optional<float> within;           // seconds to begin in: later, nobody cares
    bool noMusicDuck = false;              // the music stays as loud as it is
    std::string tip;                       // shown afterwards
    std::vector<std::string> waypoints;    // ids of WaypointTargets, to which the screen leads afterwards
    std::vector<PAOccurrence> occurrences; // the first time, the second, …; the last one repeats

    // The occurrence to say next from `position` on, or -1 if none can be said now. One that is held back is skipped,
    // and gets its turn later.
    struct Next {
        int occurrence;
        bool advances;
    };
    Next EligibleIndexFor(int position) const;
    RECORD(PAAnnouncementDef);
};

struct PAScript {
    float defaultPause = 0.4f, defaultHold = 2, defaultTail = 0; // seconds
    std::string leadIn;
    float leadInPause = 0.25f;
    float leadInMinQuiet = 10; // seconds of silence before the chime sounds again
    std::vector<PAAnnouncementDef> announcements;

    static const PAScript& Instance(); // empty, with an error, if the file is missing or broken

    const PAAnnouncementDef* Find(std::string_view id) const;
    std::vector<const PAAnnouncementDef*> Idle() const;
    std::vector<const PAAnnouncementDef*> Scheduled() const;
    const std::string& LeadInFor(const PAAnnouncementDef& announcement) const;
    float LeadInPauseFor(const PAAnnouncementDef& announcement) const;
    std::vector<std::string> AllClipNames() const;

    static std::string ClipResourcePath(const std::string& name) { return "Audio/PA/" + name; }
    static std::shared_ptr<AudioClip> ClipFor(const std::string& name); // can be null

    // A stretch of a recording: how many characters have been spoken by its end, and when it begins and ends.
    struct Segment {
        int characters;
        float start, end;
    };
    static const std::vector<Segment>& SegmentsFor(const std::string& clip);

    RECORD(PAScript);
};
