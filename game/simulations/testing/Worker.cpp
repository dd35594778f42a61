#include "game/simulations/testing/Worker.h"

#include "engine/base/Log.h"
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Bed.h"
#include "game/facility/DayDoor.h"
#include "game/facility/GarageDoor.h"
#include "game/facility/PushButton.h"
#include "game/facility/QuartersDoor.h"
#include "game/facility/QuartersRoom.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

COMPONENT_CLASS(Worker) {}

Worker& Worker::Begin(PlayingMember& member, uint32_t seed) {
    return member.Do([&]() -> Worker& {
        auto& worker = GameObject::Create("worker").Add<Worker>();
        worker._random = Random(seed);
        worker.StartRoutine(worker.Live());
        return worker;
    });
}

void Worker::Awake() {
    _keyboard = &Input::Current().Add("Keyboard");
    _mouse = &Input::Current().Add("Mouse");
}

// Each part of the day ends when the next one begins, whatever one is at.
Routine Worker::Live() {
    for (;;) {
        Note("gets up");
        co_await Until{[this] { return IsFit() && Player::Local()->playerController; }};
        co_await Seconds{double(_random.Float(0.2f, 2))};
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

// The reader at that side of the room's door.
static BadgeReader* ReaderOf(const QuartersRoom& room, bool inside) {
    for (BadgeReader* reader : room.Door()->gameObject.GetAllInChildren<BadgeReader>())
        if ((room.transform.ToLocalPoint(reader->transform.Position()).z > -0.2f) == inside) return reader;
    return nullptr;
}

// The badge opens the door, and is taken along.
Routine Worker::LeaveRoom() {
    QuartersRoom* room = OwnRoom();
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
    while (!BreakManager::IsDayActive()) {
        Note("starts the shift");
        co_await WalkTo({_random.Float(-1.5f, 1.5f), 0, -20.5f});
        co_await Seconds{double(_random.Float(0, 2))};
        if (BreakManager::IsDayActive()) break;
        PushButton* button = nullptr; // the one on this side
        for (PushButton* each : lobby->gameObject.GetAllInChildren<PushButton>())
            if (each->transform.Position().z < lobby->transform.Position().z) button = each;
        bool pressed = false;
        co_await WalkTo(button->transform.Position() + Vector3(0, 0, -0.8f));
        co_await Use(button, pressed);
        co_await Seconds{1};
    }
}

// Everybody has a trade for the day, and does other things now and then. What else the facility offers gets a line
// here.
Routine Worker::Work() {
    struct Task {
        Routine (Worker::*work)();
        std::array<float, 3> weights; // for those who open the egg, who dig and sell, and who build
    };
    static const std::vector<Task> tasks{
        {&Worker::Stroll, {1, 1, 1}},  {&Worker::BreakShell, {6, 1, 0}},    {&Worker::PeelShell, {9, 1, 0}},
        {&Worker::Dig, {0, 6, 0}},     {&Worker::FillBucket, {0, 6, 0}},    {&Worker::SellBucket, {0, 4, 0}},
        {&Worker::UseDesk, {1, 1, 1}}, {&Worker::BuildScaffold, {0, 0, 6}}, {&Worker::PatchPipe, {2, 4, 1}}};
    size_t trade = size_t(_random.Int(0, 3));
    co_await LeaveRoom();
    co_await StartShift();
    for (;;) {
        auto* next = PickByWeight(tasks, _random.Value(), [&](auto& task) { return task.weights[trade]; });
        co_await (this->*next->work)();
        co_await Seconds{0.2};
    }
}

Routine Worker::Stroll() {
    static constexpr Vector3 sights[] = {{0, 0, -16}, {0, -1.5f, -8}, {16, 0, 10}, {-16, 0, 4},
                                         {0, 0, 16},  {-22, 0, 12},   {4, 0, -23}, {-13, 0, -13}};
    Note("strolls");
    co_await WalkTo(sights[_random.Int(0, int(std::size(sights)))], 1);
    co_await LookAt(Eyes() + _random.OnSphere());
    co_await Seconds{double(_random.Float(0, 2))};
}

Routine Worker::GoToBed() {
    Note("goes to bed");
    co_await Until{[this] { return IsFit(); }};
    QuartersRoom* room = OwnRoom();
    Bed* bed = Bed::GetForPlayer(Player::Local()->playerController->index);
    while (!Player::Local()->IsSleepingInBed()) {
        bool used = false;
        if (!room->ContainsPosition(Feet())) {
            co_await WalkTo(room->transform.ToWorldPoint({0.7f, 0, -1.2f}));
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
    co_await Seconds{double(_random.Float(0, 3))};
    while (ShiftSummaryManager::Instance()->IsPresented()) {
        _keyboard->Set(Key::Space, true);
        co_await Seconds{1.5};
        _keyboard->Set(Key::Space, false);
        co_await Seconds{0.5};
    }
}
