#include "engine/objects/Routine.h"

#include "engine/base/Log.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <vector>

// A started routine, including the routines that are parts of it, and what it is waiting for.
struct RoutineTask {
    enum Kind { Frame, ScaledTime, RealTime, Physics, Condition, OtherRoutine };

    Component* owner; // null once the task has ended
    Routine routine;
    Routine::Handle current; // the innermost part, which continues next
    bool running = false;

    Kind kind = Frame;
    int64_t frame = 0; // the frame in which it started to wait or was last checked
    double time = 0;
    Until* until = nullptr;
    std::shared_ptr<RoutineTask> other;

    RoutineTask(Component& owner, Routine given) : owner(&owner), routine(std::move(given)) {
        current = routine._handle;
        current.promise().task = this;
    }

    static void Wait(Routine::Handle waiting, Kind kind, double time = 0) {
        RoutineTask& task = *waiting.promise().task;
        task.current = waiting;
        task.kind = kind;
        task.frame = Time::FrameNumber();
        task.time = time;
    }

    // Waits for frames are checked once per frame, starting with the next.
    bool IsDue() {
        if (kind == OtherRoutine) return !other->owner;
        if (kind == Physics || frame == Time::FrameNumber()) return false;
        if (kind == ScaledTime) return Time::Now() >= time;
        if (kind == RealTime) return Time::Unscaled() >= time;
        if (kind == Condition) {
            frame = Time::FrameNumber();
            bool due = true;
            RunCode([&] {
                try {
                    due = until->condition();
                } catch (...) {
                    until->error = std::current_exception();
                }
            });
            return due;
        }
        return true;
    }

    void Resume() {
        RunCode([&] {
            current.resume();
            if (routine._handle.done() && routine._handle.promise().error)
                std::rethrow_exception(routine._handle.promise().error);
        });
    }

    // Runs code that the routine's frame holds: if that stops the routine, the frame is kept until the code
    // returns.
    template <class Code>
    void RunCode(Code&& code) {
        running = true;
        Peer::Current().Run("routine", owner, code);
        running = false;
        if (!owner || routine._handle.done()) End();
    }

    void End();
};

namespace {

struct TaskList {
    std::vector<std::shared_ptr<RoutineTask>> tasks; // in the order they were started

    void ResumeDue() {
        // One pass over all of them; then further ones for those that waited for a routine that has just
        // ended.
        for (bool first = true, again = true; again; first = false) {
            again = false;
            for (size_t i = 0; i < tasks.size(); ++i) {
                std::shared_ptr<RoutineTask> task = tasks[i];
                if (!task->owner || task->running || (!first && task->kind != RoutineTask::OtherRoutine))
                    continue;
                if (!task->IsDue() || !task->owner) continue;
                task->Resume();
                again |= !task->owner;
            }
        }
        std::erase_if(tasks, [](const auto& task) { return !task->owner; });
    }

    void ResumePhysics() {
        for (size_t i = 0, count = tasks.size(); i < count; ++i) {
            std::shared_ptr<RoutineTask> task = tasks[i];
            if (task->owner && !task->running && task->kind == RoutineTask::Physics) task->Resume();
        }
    }
};
PeerLocal<TaskList> s_tasks;

FrameHook s_routines(FrameStep::Routines, "Routines", [] { s_tasks->ResumeDue(); });
FrameHook s_fixedRoutines(FrameStep::FixedRoutines, "Routines", [] { s_tasks->ResumePhysics(); });
}

void RoutineTask::End() {
    if (owner) --owner->_routines;
    owner = nullptr;
    if (running) return;                // it ends at its next wait
    Routine ended = std::move(routine); // its locals are destroyed here
    other = nullptr;
}

std::coroutine_handle<> Routine::Finish::await_suspend(Handle ended) noexcept {
    Handle caller = ended.promise().caller;
    if (!caller) return std::noop_coroutine();
    return caller;
}

Routine::Handle Routine::await_suspend(Handle caller) {
    _handle.promise().task = caller.promise().task;
    _handle.promise().caller = caller;
    return _handle;
}

void NextFrame::await_suspend(Routine::Handle waiting) const {
    RoutineTask::Wait(waiting, RoutineTask::Frame);
}

void Seconds::await_suspend(Routine::Handle waiting) const {
    RoutineTask::Wait(waiting, RoutineTask::ScaledTime, Time::Now() + seconds);
}

void RealSeconds::await_suspend(Routine::Handle waiting) const {
    RoutineTask::Wait(waiting, RoutineTask::RealTime, Time::Unscaled() + seconds);
}

void PhysicsStep::await_suspend(Routine::Handle waiting) const {
    RoutineTask::Wait(waiting, RoutineTask::Physics);
}

void Until::await_suspend(Routine::Handle waiting) {
    RoutineTask::Wait(waiting, RoutineTask::Condition);
    waiting.promise().task->until = this;
}

void RoutineHandle::await_suspend(Routine::Handle waiting) const {
    RoutineTask::Wait(waiting, RoutineTask::OtherRoutine);
    waiting.promise().task->other = _task;
}

bool RoutineHandle::IsRunning() const { return _task && _task->owner; }

void RoutineHandle::Stop() {
    if (IsRunning()) _task->End();
}

RoutineHandle Routines::Start(Component& owner, Routine routine) {
    RoutineHandle handle;
    if (!owner.IsAlive() || !owner.gameObject.IsActive()) {
        LogError("[{}] a routine cannot start on '{}', which is inactive", owner.GetClass().name,
                 owner.gameObject.name);
        return handle;
    }
    // Many calls from a host start one, and a modified host could make millions, which would take all memory.
    constexpr int Most = 1000;
    if (owner._routines >= Most) {
        LogError("[{}] too many routines run on '{}'", owner.GetClass().name, owner.gameObject.name);
        return handle;
    }
    handle._task = std::make_shared<RoutineTask>(owner, std::move(routine));
    ++owner._routines;
    s_tasks->tasks.push_back(handle._task);
    handle._task->Resume();
    return handle;
}

void Routines::StopAll(Component& owner) {
    if (owner._routines == 0) return;
    std::vector<std::shared_ptr<RoutineTask>> stopped;
    for (const auto& task : s_tasks->tasks)
        if (task->owner == &owner) stopped.push_back(task);
    for (const auto& task : stopped) task->End();
}

size_t Routines::Count() {
    return size_t(std::count_if(s_tasks->tasks.begin(), s_tasks->tasks.end(),
                                [](const auto& task) { return task->owner; }));
}
