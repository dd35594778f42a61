// The director with events that only record what happens to them
#include "game/events/EventDirector.h"

#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventHistory.h"
#include "game/events/EventObjective.h"

#include <doctest/doctest.h>

namespace {

// Writes its callbacks into heard as single words, so a test can compare the whole sequence as one
// string. Each peer has its own instance: the host's hears the server callbacks and the client
// ones, a guest's the client ones alone.
class ProbeEvent : public WorldEvent {
    COMPONENT(ProbeEvent, WorldEvent);

public:
    std::string heard; // what happened, in order
    // The first two are what the director is told when it asks; endsAtOnce makes the event ask for
    // its end from inside OnServerBegin.
    bool canRun = true, carries = false, endsAtOnce = false;
    std::vector<uint8_t> answer;

    void Ask() {
        ClientSend([](WireWriter& writer) { writer.Fixed32(7); });
    }
    void AskBadly() {
        // One byte, where OnClientMessage reads the four of a Fixed32, so the message can't be
        // read and leaves no trace in heard.
        ClientSend([](WireWriter& writer) { writer.Byte(7); });
    }
    bool ServerCanRun() const override { return canRun; }

protected:
    // No pause; a negative value would bring in the director's leadInPause.
    float LeadInSeconds() const override { return 0; }
    bool CarriesOverNight() const override { return carries; }
    bool ServerShouldResume() const override { return carries; }
    void OnServerBegin() override {
        heard += "begin ";
        // Returns before the broadcast, so no peer hears an m from such an event.
        if (endsAtOnce) return ServerRequestEnd();
        ServerBroadcast([](WireWriter& writer) { writer.Byte('m'); });
    }
    void OnServerResume() override { heard += "resume "; }
    void OnServerEnd() override { heard += "end "; }
    void OnEventStarted() override { heard += "start "; }
    void OnEventStopped() override { heard += "stop "; }
    void OnEventMessage(WireReader& reader) override { heard += std::string(1, char(reader.Byte())) + " "; }
    void ServerReplayTo(Connection& client) override {
        ServerSendTo(client, [](WireWriter& writer) { writer.Byte('r'); });
    }
    void OnClientMessage(Connection& sender, WireReader& reader) override {
        int number = int(reader.Fixed32());
        heard += fmt::format("{}from{} ", number, sender.IsLocal() ? "host" : "guest");
    }
};
COMPONENT_CLASS(ProbeEvent) {}

// A day without phases: it is always time to work.
struct PlainDay {
    // A allows no other event beside it, and C can't be scheduled, which leaves A and B to the
    // random plan.
    TestContent content{{"Prefabs/Events", R"({"id": "events", "components": {
        "NetworkIdentity": {"loose": true}, "DayClock": {}, "EventDirector": {"dayClock": "#events", "firstRandomDay": 1, "events": ["#a", "#b", "#c"]}},
        "children": [
            {"name": "A", "id": "a", "components": {"ProbeEvent": {"idOverride": "A", "canOverlap": false}}},
            {"name": "B", "id": "b", "components": {"ProbeEvent": {"idOverride": "B"}}},
            {"name": "C", "id": "c", "components": {"ProbeEvent": {"idOverride": "C", "minPlayers": 2, "schedulable": false}}}]})"}};
    Crew<> crew{2, content.path};

    // Tick passes over the plan while the clock stands still, hence the Resume. No day is planned
    // here, so events begin when a test asks for them.
    PlainDay() {
        Host([](EventDirector& director) {
            director.Clock()->SetTime(12, 0);
            director.Clock()->Resume();
        });
        crew.Run(0.2);
    }
    void Host(auto function) {
        // The first call spawns the prefab; later ones find the director already there.
        crew.Host().Do([&] {
            if (!EventDirector::Instance())
                NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Events")));
            function(*EventDirector::Instance());
        });
    }
    static ProbeEvent& Event(CrewMember& member, const char* id) {
        return member.Do([id]() -> ProbeEvent& {
            return static_cast<ProbeEvent&>(*EventDirector::Instance()->FindEvent(id));
        });
    }
    std::string Heard(size_t member, const char* id) {
        // Empties the record as it reads it, so each check covers what happened since the one
        // before.
        return std::exchange(Event(crew[member], id).heard, "");
    }
};
}

TEST_CASE("every peer goes through an event in the same order, even when joining in the middle of it") {
    PlainDay facility;
    ProbeEvent& b = facility.Event(facility.crew.Host(), "B");
    facility.Host([&](EventDirector& director) { director.ServerForceRun(b, false); });
    facility.crew.Run(0.2);
    // The start comes before the begin, since BeginNow makes the event active before it calls
    // ServerBegin.
    CHECK(facility.Heard(0, "B") == "start begin m ");
    CHECK(facility.Heard(1, "B") == "start m ");

    // Even for one that finds nothing to do
    ProbeEvent& c = facility.Event(facility.crew.Host(), "C");
    c.endsAtOnce = true;
    facility.Host([&](EventDirector& director) { director.ServerForceRun(c, false); });
    // Long enough for the tenth of a second by which EndSoon delays the end; without that delay
    // the guest would hear neither start nor stop.
    facility.crew.Run(0.2);
    CHECK(facility.Heard(0, "C") == "start begin stop end ");
    CHECK(facility.Heard(1, "C") == "start stop ");

    // Only clients that send readable messages are heard, and only while the event is running.
    for (size_t i : {0, 1})
        facility.crew[i].Do([&] {
            auto& event = static_cast<ProbeEvent&>(*EventDirector::Instance()->FindEvent("B"));
            // The bad message goes first, so the test would notice if it held up the good one
            // behind it.
            event.AskBadly();
            event.Ask();
        });
    facility.crew.Run(0.2);
    CHECK(facility.Heard(0, "B") == "7fromhost 7fromguest ");

    CrewMember& late = facility.crew.Join({.delay = 0.08, .loss = 0.05});
    facility.crew.RunUntil([&] { return late.InWorld(); }, 20);
    // The guest who knows the event gets the replay without a second start, while the late one
    // gets both.
    facility.Host([&](EventDirector& director) {
        for (Connection* client : NetworkServer::Connections()) director.SyncToClient(*client);
    });
    facility.crew.Run(0.5);
    CHECK(facility.Heard(0, "B") == "");
    CHECK(facility.Heard(1, "B") == "r ");
    CHECK(facility.Heard(2, "B") == "start r ");

    facility.Host([&](EventDirector& director) { director.ServerEnd(b); });
    facility.Event(facility.crew[1], "B");
    // Sent before the guest has learned of the end, so it reaches the host when B no longer runs
    // and is ignored: no 7fromguest follows.
    facility.crew[1].Do([&] { static_cast<ProbeEvent&>(*EventDirector::Instance()->FindEvent("B")).Ask(); });
    facility.crew.Run(0.5);
    CHECK(facility.Heard(0, "B") == "stop end ");
    CHECK(facility.Heard(2, "B") == "stop ");
    CHECK(facility.crew.Host().Do([] { return EventHistory::OccurrencesOf("B"); }) == 1);
}

TEST_CASE("an event that can't begin is dropped, and some carry over the night") {
    PlainDay facility;
    ProbeEvent &a = facility.Event(facility.crew.Host(), "A"), &b = facility.Event(facility.crew.Host(), "B");
    b.carries = true;
    facility.Host([&](EventDirector& director) {
        director.ServerForceRun(b, false);
        director.ServerForceRun(a, false); // it doesn't allow others beside it
        // Changed after B has begun, since LeadInThenBegin asks ServerCanRun again and would have
        // dropped it.
        b.canRun = false;
        director.ServerForceRun(b, false); // it is already running
    });
    facility.crew.Run(0.2);
    CHECK(facility.Heard(0, "A") == "");
    CHECK(facility.Heard(0, "B") == "start begin m ");

    facility.Host([](EventDirector& director) { director.ServerEndDay(true); });
    CHECK(facility.Heard(0, "B") == "");
    facility.Host([](EventDirector& director) { director.ServerEndAll("a test", false); });
    CHECK(facility.Heard(0, "B") == "stop end ");
    // B isn't running any more, so ResumeCarried brings it back without a new begin. It doesn't
    // ask ServerCanRun, which is false for B here.
    facility.Host([](EventDirector& director) { director.ServerPlanDay(); });
    CHECK(facility.Heard(0, "B") == "start resume ");

    // Running an event by hand ends everything else.
    a.canRun = false;
    // Refused at the first check, before ServerEndAll, so B is still running afterwards.
    facility.Host([&](EventDirector& director) { CHECK_FALSE(director.ServerDebugRunExclusive(a)); });
    a.canRun = true;
    // B ends although it carries over the night, because ServerDebugRunExclusive passes false for
    // keepCarried.
    facility.Host([&](EventDirector& director) { CHECK(director.ServerDebugRunExclusive(a)); });
    facility.crew.Run(0.2);
    CHECK(facility.Heard(0, "B") == "stop end ");
    CHECK(facility.Heard(1, "A") == "start m ");
}

TEST_CASE("another event replaces one that can't begin when it is due") {
    PlainDay facility;
    ProbeEvent* events[] = {&facility.Event(facility.crew.Host(), "A"),
                            &facility.Event(facility.crew.Host(), "B")};
    facility.Host([&](EventDirector& director) {
        director.Clock()->SetTime(6, 0);
        director.ServerPlanDay();
        // The plan may hold either A or B; after the swap events[0] is the planned one, whichever
        // it was.
        if (director.IsPlannedToday(*events[1])) std::swap(events[0], events[1]);
        CHECK(director.IsPlannedToday(*events[0]));
        CHECK_FALSE(director.IsPlannedToday(*events[1])); // one a day
        // Set after planning, so the slot exists and is dropped when it falls due.
        events[0]->canRun = false;
    });
    // Steps of five minutes from 10:00 up to 18:55, at most 108, with time for the director to
    // tick after each.
    for (int minute = 10 * 60; minute < 19 * 60 && events[1]->heard.empty(); minute += 5) {
        facility.Host([&](EventDirector& director) { director.Clock()->SetTime(minute / 60, minute % 60); });
        facility.crew.Run(0.1);
    }
    CHECK(events[0]->heard == "");
    CHECK(events[1]->heard == "start begin m ");
    // The replacement counts as the day's random event and uses up its rhythm.
    CHECK(facility.crew.Host().Do([] { return EventHistory::Current().rhythmSpentDay; }) == 1);
}

TEST_CASE("a world remembers its events, and every second or third day is a quiet one") {
    Peer peer({});
    Peer::Scope scope(peer);
    std::string days;
    for (int day = 4; day <= 11; ++day) {
        EventHistory::AccrueRhythm(day, 0.7f);
        // A day accrues once and is spent once, however often it is called. If both calls counted,
        // a day would gain 1.4 and reach the limit of 1 by itself.
        EventHistory::AccrueRhythm(day, 0.7f); // planned again
        bool isDue = EventHistory::Current().rhythmCredit >= 1;
        days += isDue ? 'e' : '.';
        if (!isDue) continue;
        EventHistory::SpendRhythm(day);
        EventHistory::SpendRhythm(day);
        EventHistory::Record("Flood", day);
    }
    // Due on days 4, 6, 7, 9 and 10, which gives the five occurrences and the last day 10 expected
    // further down.
    CHECK(days == "e.ee.ee.");
    EventHistory::RecordSold(ResourceType::EggGold);
    EventHistory::RecordSold(ResourceType::EggGold);
    EventHistory::Current().heatBag = {"B", "A"};

    EventHistorySaveData saved = EventHistory::GetSaveData();
    // An unknown resource and one listed twice: loading skips the first and keeps EggGold once.
    saved.soldResources.push_back("Moonlight");
    saved.soldResources.push_back("EggGold");
    // Forgets everything first, so that what the later checks find comes from the saved data.
    EventHistory::Reset();
    CHECK(EventHistory::LastDay("Flood") == EventHistory::NeverRan);
    EventHistory::LoadSaveData(&saved);
    CHECK(EventHistory::LastDay("Flood") == 10);
    CHECK(EventHistory::OccurrencesOf("Flood") == 5);
    CHECK(EventHistory::SoldResources() == std::vector{ResourceType::EggGold});
    CHECK(EventHistory::Current().heatBag == std::vector<std::string>{"B", "A"});
}
