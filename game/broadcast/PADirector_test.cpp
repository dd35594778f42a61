#include "game/broadcast/PADirector.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioMixer.h"
#include "engine/audio/AudioSource.h"
#include "engine/data/Unicode.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/broadcast/PAHistory.h"
#include "game/notices/HudWaypoints.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

namespace {

constexpr const char* Tone = R"({"length": 2, "layers": [{"tone": 300}]})";

// A host, a client and an announcer with a script of its own. All recordings last two seconds.
struct Facility {
    TestContent content{
        {"Prefabs/Announcer",
         R"({"id": "a", "components": {"NetworkIdentity": {"loose": true}, "AudioSource": {},
                             "PADirector": {"source": "#a", "maxQueued": 3, "staleAfterSeconds": 20}}})"},
        {"Audio/PA/Chime", R"({"length": 1, "layers": [{"tone": 300}]})"},
        {"Audio/PA/One", Tone},
        {"Audio/PA/Two", Tone},
        {"Audio/PA/Three", Tone},
        {"Audio/PA/Alarm", Tone},
        {"Data/pa", R"({"leadIn": "Chime", "leadInPause": 0, "defaultHold": 0, "announcements": [
                             {"id": "Day", "occurrences": [{"options": [["One"]]}, {"requires": ["Shop"], "options": [["Two"]]},
                                                           {"options": [["Three"]]}]},
                             {"id": "Shop", "occurrences": [{"options": [["One"], ["Two"], ["Three"]]}]},
                             {"id": "Alarm", "important": true, "occurrences": [{"options": [["Alarm"]]}]},
                             {"id": "Sight", "within": 3, "occurrences": [{"options": [["Two"]]}]},
                             {"id": "Find", "within": 5, "occurrences": [{"options": [["Three"]]}]},
                             {"id": "Sign", "waypoints": ["far", "gone", "near"], "occurrences": [{"options": [["One"]]}]},
                             {"id": "Mute", "occurrences": [{"requires": ["Never"], "options": [["One"]]}]}]})"},
        {"Settings/Mixer", R"({"name": "World", "volume": ["WorldVolume", "UnderSpeech"]})"}};
    Crew<> crew{2, content.path};
    std::string answers; // to those who asked

    Facility() {
        crew.Host().Do([] { NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Announcer"))); });
        crew.Run(0.1);
    }
    void Ask(const std::string& id, const std::string& argument = "") {
        crew.Host().Do([&] {
            PADirector::Instance()->ServerAnnounce(id, argument, false, [=, this](bool spoken) {
                answers += fmt::format("{}{}{} ", id, argument, spoken ? "+" : "-");
            });
        });
    }
    void Pause(bool paused) {
        crew[1].Do([&] {
            Time::SetScale(paused ? 0 : 1);
            Audio::SetPaused(paused);
        });
    }
    // What the client is hearing now.
    std::string Heard() {
        return crew[1].Do([]() -> std::string {
            const AudioSource& source = *PADirector::Instance()->source;
            return source.IsPlaying() && source.clip ? source.clip->name : "";
        });
    }
};
}

TEST_CASE("the announcer says one thing at a time, but what matters at once") {
    Facility facility;
    facility.Ask("Shop");
    facility.Ask("Day");
    facility.Ask("Day");
    facility.crew.Run(0.9); // the chime
    CHECK(facility.Heard() == "");
    facility.crew.Run(0.5);
    std::string first = facility.Heard();
    CHECK(first != "");
    CHECK(facility.answers == "Day- Shop+ ");
    facility.Ask("Alarm");
    facility.crew.Run(0.2);
    CHECK(facility.Heard() == "Alarm");
    facility.Pause(true);
    facility.crew.Run(1.5);
    facility.Pause(false);
    CHECK(facility.Heard() == "Alarm"); // continues where it was
    facility.crew.Run(0.2);
    CHECK(facility.Heard() == "Alarm");
    facility.crew.Run(1.1);
    CHECK(facility.Heard() == "One"); // no chime so soon after
    CHECK(facility.answers == "Day- Shop+ Alarm+ Day+ ");
}

TEST_CASE("announcements that can't wait are said first, or not at all") {
    Facility facility;
    facility.Ask("Shop"); // takes 3.5 seconds with its chime and the silence after it
    facility.crew.Run(1.5);
    facility.Ask("Day");
    facility.Ask("Find");
    facility.Ask("Sight");
    facility.crew.Run(20);
    CHECK(facility.answers == "Shop+ Sight+ Find+ Day+ ");
    facility.answers.clear();
    facility.Ask("Shop");
    facility.crew.Run(0.1);
    facility.Ask("Sight"); // too early, by half a second
    facility.Ask("Day");
    facility.crew.Run(5);
    CHECK(facility.answers == "Shop+ Sight- Day+ ");
}

TEST_CASE("the world makes room for the announcer, even between lines") {
    Facility facility;
    auto volume = [&] { return *facility.crew[1].Do([] { return AudioMixer::Main().Get("UnderSpeech"); }); };
    CHECK(volume() == 0);
    facility.Ask("Shop");
    facility.Ask("Day");
    facility.crew.Run(0.5);
    for (int i = 0; i < 50; ++i) {
        CHECK(volume() < -5);
        facility.crew.Run(0.1);
    }
    facility.crew.Run(3);
    CHECK(volume() == 0);
}

TEST_CASE("the announcer answers every request, even an empty one or one too many") {
    Facility facility;
    for (const char* argument : {"1", "2", "3", "4", "5"}) facility.Ask("Day", argument);
    CHECK(facility.answers == "Day1- Day2- "); // three have room
    facility.Ask("Nothing");
    facility.Ask("Mute");
    CHECK(facility.answers == "Day1- Day2- Nothing- Day3- ");
    facility.answers.clear();
    // A caller whose announcement is dropped asks again, and the new one stays.
    facility.crew.Host().Do([&] {
        PADirector& announcer = *PADirector::Instance();
        announcer.ServerClearQueue("");
        announcer.ServerAnnounce("Day", "", false, [&](bool) { announcer.ServerAnnounce("Shop"); });
        announcer.ServerClearQueue("the night");
        CHECK(announcer.ServerPendingCount() == 1);
    });
    CHECK(facility.answers == "Day4- Day5- Mute- ");
}

TEST_CASE("announcements continue where a world left them, and wait for what they need") {
    Facility facility;
    auto said = [&](const char* id) {
        return facility.crew.Host().Do([&] {
            PADirector::Instance()->StopSpeaking();
            PADirector::Instance()->ServerAnnounce(id);
            facility.crew.Host().peer.Frame(0.02);
            return PADirector::Instance()->ServerPendingCount();
        });
    };
    CHECK(said("Day") == 0);
    facility.crew.Host().Do([] {
        CHECK(PAHistory::Position("Day") == 1);
        PAHistorySaveData saved = PAHistory::GetSaveData();
        PAHistory::Reset();
        CHECK(PAHistory::TimesSaid("Day") == 0);
        PAHistory::LoadSaveData(&saved);
        const PAAnnouncementDef& day = *PAScript::Instance().Find("Day");
        CHECK(day.EligibleIndexFor(PAHistory::Position("Day")).occurrence ==
              2); // the second waits for the shop
        PAHistory::Record("Day", false);
        PAHistory::Record("Shop", true);
        CHECK(day.EligibleIndexFor(PAHistory::Position("Day")).occurrence == 1);
        saved.entries[0].hasPosition = false, saved.entries[0].timesSaid = 4; // from an older version
        PAHistory::LoadSaveData(&saved);
        CHECK(PAHistory::Position("Day") == 4);
        CHECK(day.EligibleIndexFor(4).occurrence == 2); // the last one repeats
    });
}

TEST_CASE("after an announcement, the nearest of its places is marked") {
    Facility facility;
    facility.crew[1].Do([] {
        GameObject::Create("Marks").Add<HudWaypoints>();
        for (auto [id, distance] : {std::pair("far", 9.0f), {"near", 4.0f}}) {
            GameObject& place = GameObject::Create(id);
            place.SetActive(false);
            place.Add<WaypointTarget>().id = id;
            place.transform.SetPosition({distance, 0, 0});
            place.SetActive(true);
        }
        HudWaypoints::Show(*WaypointTarget::Find("far"));
    });
    facility.Ask("Sign");
    auto isMarked = [&](const char* id) {
        return facility.crew[1].Do([&] { return HudWaypoints::IsShowing(id); });
    };
    facility.crew.Run(2);
    CHECK_FALSE(isMarked("near")); // while it speaks
    facility.crew.Run(3);
    CHECK(isMarked("near"));
    CHECK_FALSE(isMarked("far"));
}

TEST_CASE("everything that the announcer can say has a text and a recording that fits it") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    peer.Start();
    const PAScript& script = PAScript::Instance();
    REQUIRE(!script.announcements.empty());
    for (const std::string& clip : script.AllClipNames()) {
        const bool isSpoken = clip.starts_with("PA_");
        if (isSpoken && !LocalizationManager::Has(clip)) {
            FAIL_CHECK(clip, " has no text in lang.csv");
            continue;
        }
        INFO(clip, ": build/dev/tools/announcer records new and changed lines");
        auto recording = PAScript::ClipFor(clip);
        REQUIRE(recording);
        if (!isSpoken) continue;
        std::string text = LocalizationManager::Instance()->GetText(clip, nullptr, "ENGLISH");
        auto& segments = PAScript::SegmentsFor(clip);
        REQUIRE(!segments.empty());
        CHECK(segments.back().characters == int(Utf16Length(text)));
        CHECK(segments.back().end <= recording->Length());
    }
    for (const PAAnnouncementDef& announcement : script.announcements) {
        CHECK(script.Find(announcement.id) == &announcement);
        for (const PAScheduleEntry& entry : announcement.schedule) CHECK(entry.MinuteOfDay() > 0);
    }
}
