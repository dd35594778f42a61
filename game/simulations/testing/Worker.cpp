#include "game/simulations/testing/Worker.h"

#include "engine/base/Log.h"
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Bed.h"
#include "game/facility/PushButton.h"
#include "game/facility/QuartersDoor.h"
#include "game/facility/QuartersRoom.h"
#include "game/fleet/garage/DayDoor.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/simulations/testing/Chore.h"

COMPONENT_CLASS(Worker) {}

void Worker::Awake() {
    _keyboard = &Input::Current().Add("Keyboard");
    _mouse = &Input::Current().Add("Mouse");
}

// Each part of the day ends when the next one begins, whatever the worker is doing.
Routine Worker::Live() {
    for (;;) {
        Note("gets up");
        co_await Until{[this] { return IsFit() && Player::Local()->playerController; }};
        co_await Seconds{double(random.Float(0.2f, 2))};
        RoutineHandle day = StartRoutine(Work());
        co_await Until{&BreakManager::IsSleepPhase};
        day.Stop();
        LetGo();
        RoutineHandle evening = StartRoutine(GoToBed());
        co_await Until{[] { return ShiftSummaryManager::Instance()->IsPresented(); }};
        evening.Stop();
        LetGo();
        co_await ReadResults();
        co_await Until{[] { return !BreakManager::IsSleepPhase(); }};
    }
}

static QuartersRoom* OwnRoom() { return QuartersRoom::Get(Player::Local()->playerController->index); }

// The reader on that side of the room's door
static BadgeReader* ReaderOf(const QuartersRoom& room, bool inside) {
    for (BadgeReader* reader : room.Door()->gameObject.GetAllInChildren<BadgeReader>())
        if ((room.transform.ToLocalPoint(reader->transform.Position()).z > -0.2f) == inside) return reader;
    return nullptr;
}

// The badge opens the door, and comes along. To leave somebody else's room, the worker uses the menu's way out.
Routine Worker::LeaveRoom() {
    QuartersRoom* room = OwnRoom();
    for (QuartersRoom* other : QuartersRoom::All())
        if (other != room && other->ContainsPosition(Feet())) Player::Local()->Unstuck();
    while (room && room->ContainsPosition(Feet())) {
        Note("leaves the room");
        BadgeReader* reader = ReaderOf(*room, true);
        bool used = false;
        co_await WalkTo(room->transform.ToWorldPoint({0.6f, 0, 1}));
        co_await Use(reader, used);
        co_await Seconds{1.5};
        if (reader->HasBadge()) co_await Use(reader, used);
        co_await WalkTo(room->transform.ToWorldPoint({0, 0, -1.6f}));
    }
}

Routine Worker::StartShift() {
    GarageDoor* lobby = nullptr;
    for (DayDoor* door : GameObject::FindAll<DayDoor>())
        if (door->isLobby) lobby = door->gameObject.Get<GarageDoor>();
    // A worker who slept in front of the door may have started the day with it, and be shut in again.
    auto isOpen = [&] {
        return BreakManager::IsDayActive() && (lobby->IsOpen() || !BreakManager::IsInQuarters(Feet()));
    };
    while (!isOpen()) {
        Note("starts the shift");
        co_await WalkTo({random.Float(-1.5f, 1.5f), 0, -20.5f});
        co_await Seconds{double(random.Float(0, 2))};
        if (isOpen()) break;
        PushButton* button = nullptr; // the one on this side
        for (PushButton* each : lobby->gameObject.GetAllInChildren<PushButton>())
            if (each->transform.Position().z < lobby->transform.Position().z) button = each;
        bool pressed = false;
        co_await WalkTo(button->transform.Position() + Vector3(0, 0, -0.8f));
        co_await Use(button, pressed);
        co_await Seconds{1};
    }
}

// Each worker has a trade for the day, and does other things now and then.
Routine Worker::Work() {
    using Shares = Chore::Shares;
    static constexpr float Shares::*trades[] = {&Shares::opener, &Shares::digger, &Shares::builder};
    auto trade = trades[random.Int(0, 3)];
    co_await LeaveRoom();
    co_await StartShift();
    for (;;) {
        co_await LeaveRoom(); // a chore may have led there
        const Chore* next =
            *PickByWeight(Chore::All(), random.Value(), [&](Chore* each) { return each->shares.*trade; });
        Note(next->name);
        co_await next->work(*this);
        co_await TakeBadge();
        co_await Seconds{0.2};
    }
}

Routine Worker::Do(std::string chore) {
    for (Chore* each : Chore::All())
        if (each->name == chore) co_await each->work(*this);
}

Routine Worker::GoToBed() {
    Note("goes to bed");
    while (!IsFit()) { // evening can come while it is at a desk or a wheel
        if (Player::Local()->CurrentStation()) co_await Tap(Key::Escape);
        co_await Seconds{0.5};
    }
    co_await TakeBadge();
    if (!Navigation::Sample(Feet(), 1)) co_await ComeDown();
    QuartersRoom* room = OwnRoom();
    Bed* bed = Bed::GetForPlayer(Player::Local()->playerController->index);
    while (!Player::Local()->IsSleepingInBed()) {
        bool used = false;
        if (!room->ContainsPosition(Feet())) {
            co_await WalkTo(room->transform.ToWorldPoint({0.7f, 0, -1.2f}));
            if (Hands().FirstFreeSlot() < 0) co_await Tap(Key::Q); // doors and beds need a free hand
            BadgeReader* reader = ReaderOf(*room, false);
            co_await Use(reader, used);
            co_await Seconds{1.5};
            if (reader->HasBadge()) co_await Use(reader, used);
        }
        co_await WalkTo(bed->transform.ToWorldPoint({-1.2f, 0, 1.6f}));
        if (room->ContainsPosition(Feet())) co_await Use(bed, used);
        co_await Seconds{1};
    }
    Note("sleeps");
}

Routine Worker::ReadResults() {
    Note("reads the results");
    co_await Until{[this] { return mayGetUp; }};
    co_await Seconds{double(random.Float(0, 3))};
    while (ShiftSummaryManager::Instance()->IsPresented()) {
        co_await HoldFor(Key::Space, 1.5);
        co_await Seconds{0.5};
    }
}
