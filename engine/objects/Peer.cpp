#include "engine/objects/Peer.h"

#include "engine/base/Log.h"
#include "engine/data/Preferences.h"
#include "engine/math/Random.h"
#include "engine/objects/Clocks.h"
#include "engine/objects/Event.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/OrderedSteps.h"
#include "engine/objects/World.h"

#include <deque>
#include <mutex>

namespace {

thread_local Peer* s_current = nullptr;

// Some are only added when a peer first gets to their function, while others may be running.
class SlotList {
public:
    size_t Add(Peer::Slot slot) {
        std::lock_guard lock(_mutex);
        _slots.push_back(slot);
        return _slots.size() - 1;
    }
    const Peer::Slot& operator[](size_t index) {
        std::lock_guard lock(_mutex);
        return _slots[index];
    }

private:
    std::mutex _mutex;
    std::deque<Peer::Slot> _slots; // stay where they are when others are added
};

SlotList& Slots() {
    static SlotList slots;
    return slots;
}

OrderedSteps<FrameStep>& FrameSteps() {
    static OrderedSteps<FrameStep> steps;
    return steps;
}

OrderedSteps<StartUp::Stage>& StartUpSteps() {
    static OrderedSteps<StartUp::Stage> steps;
    return steps;
}

void RunStep(FrameStep step) {
    for (const OrderedStep& hook : FrameSteps()[step]) hook.function();
}

void RunStepsBetween(FrameStep first, FrameStep last) {
    for (int step = int(first); step <= int(last); ++step) RunStep(FrameStep(step));
}
}

StartUp::StartUp(Stage stage, const char* name, void (*function)(), int order) {
    StartUpSteps().Add(stage, {order, name, function});
}

FrameHook::FrameHook(FrameStep step, const char* name, void (*function)(), int order) {
    FrameSteps().Add(step, {order, name, function});
}

Peer::Peer(Options given)
    : options(std::move(given)), _random(std::make_unique<Random>(options.seed)),
      _preferences(std::make_unique<Preferences>(
          options.dataFolder.empty() ? "" : options.dataFolder + "/preferences.json")) {}

Peer::~Peer() {
    Scope scope(*this);
    _quitting = true;
    World::Current().DestroyAll(); // while everything that the objects use still exists
    while (!_localOrder.empty()) {
        size_t slot = _localOrder.back();
        _localOrder.pop_back();
        Slots()[slot].destroy(_locals[slot]);
        _locals[slot] = nullptr;
    }
}

Peer& Peer::Current() { return *s_current; }

Peer* Peer::CurrentOrNone() { return s_current; }

Peer::Scope::Scope(Peer& peer) : _outer(s_current) { s_current = &peer; }

Peer::Scope::~Scope() { s_current = _outer; }

size_t Peer::AddSlot(Slot slot) { return Slots().Add(slot); }

void* Peer::MakeLocal(size_t slot) {
    void* value = Slots()[slot].make();
    if (_locals.size() <= slot) _locals.resize(slot + 1);
    _locals[slot] = value;
    _localOrder.push_back(slot);
    return value;
}

void Peer::Start() {
    Scope scope(*this);
    for (StartUp::Stage stage :
         {StartUp::Reset, StartUp::HiddenObjects, StartUp::FirstScene, StartUp::AfterScene})
        for (const OrderedStep& step : StartUpSteps()[stage]) step.function();
}

void Peer::Frame(double seconds) {
    Scope scope(*this);
    World& world = World::Current();
    Clocks& clocks = Clocks::Current();

    clocks.Advance(seconds);
    RunStepsBetween(FrameStep::Clocks, FrameStep::Receive);

    while (clocks.BeginPhysicsStep()) {
        RunStepsBetween(FrameStep::InstallColliders, FrameStep::Movers);
        world.RunFixedUpdates();
        RunStepsBetween(FrameStep::FixedUpdate, FrameStep::FixedRoutines);
        clocks.EndPhysicsStep();
    }

    RunStep(FrameStep::DrawnPoses);
    world.RunUpdates();
    RunStepsBetween(FrameStep::Update, FrameStep::Animation);
    world.RunLateUpdates();
    RunStepsBetween(FrameStep::LateUpdate, FrameStep::LateColliders);
    world.RemoveDestroyed();
    RunStepsBetween(FrameStep::Removal, FrameStep::Present);
}

namespace {
struct QuitEvents {
    Event<bool&> asked;
    Event<> quits;
};
PeerLocal<QuitEvents> s_quitEvents;
}

Event<bool&>& Peer::QuitAsked() { return s_quitEvents->asked; }

Event<>& Peer::Quits() { return s_quitEvents->quits; }

bool Peer::RequestQuit() {
    Scope scope(*this);
    if (_quitting) return true;
    bool agreed = true;
    QuitAsked().Raise(agreed);
    _quitting = agreed;
    if (agreed) Quits().Raise();
    return agreed;
}

void Peer::AfterGameCode(std::function<void()> empty) {
    if (_depth == 0) return empty();
    _queues.push_back(std::move(empty));
    _waiting = true;
}

void Peer::EmptyQueues() {
    _waiting = false;
    std::vector<std::function<void()>> queues;
    queues.swap(_queues);
    for (auto& empty : queues) empty();
}

void Peer::ReportError(const char* what, const Component* who) {
    std::string place = what, reason = "an error of unknown type";
    if (who) place = fmt::format("{}.{} on '{}'", who->GetClass().name, what, who->gameObject.name);
    try {
        throw;
    } catch (const std::exception& error) {
        reason = error.what();
    } catch (...) {
    }
    LogLine(LogLevel::Error, fmt::format("[{}] {} failed: {}", options.name, place, reason), place);
}
