// Sequences that span several frames, written as one function:
//
//     Routine Door::CloseLater() {
//         co_await Seconds{2};
//         co_await Until{[&] { return !blocked; }};
//         co_await Swing(0);          // another Routine, as a part of this one
//         isOpen = false;
//     }
//     StartRoutine(CloseLater());     // runs to the first wait at once
//
// A routine ends when it returns or is stopped, when its component is destroyed, or when its object becomes
// inactive. If it is stopped from outside, its locals are destroyed at once, unless it is running at that
// moment: then it first continues to its next wait. An error ends only that routine, and is logged.
//
// It takes its arguments by value: whatever a `const T&` refers to is usually gone after the first wait, so
// such a function doesn't compile. Use a `T&` only for things that are sure to outlive the routine.
#pragma once

#include <concepts>
#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

class Component;
struct RoutineTask;

class [[nodiscard]] Routine {
public:
    struct promise_type;
    using Handle = std::coroutine_handle<promise_type>;

    struct Finish {
        bool await_ready() noexcept { return false; }
        std::coroutine_handle<> await_suspend(Handle ended) noexcept;
        void await_resume() noexcept {}
    };
    struct promise_type {
        RoutineTask* task = nullptr;
        Handle caller; // the routine that this one is a part of
        std::exception_ptr error;

        Routine get_return_object() { return Routine(Handle::from_promise(*this)); }
        std::suspend_always initial_suspend() { return {}; }
        Finish final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { error = std::current_exception(); }
    };

    Routine() = default;
    Routine(Routine&& other) noexcept : _handle(std::exchange(other._handle, nullptr)) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(_handle, other._handle);
        return *this;
    }
    ~Routine() {
        if (_handle) _handle.destroy();
    }

    // co_await Step(): starts at once, and the caller continues in the frame in which it ends.
    bool await_ready() const { return false; }
    Handle await_suspend(Handle caller);
    void await_resume() const {
        if (_handle.promise().error) std::rethrow_exception(_handle.promise().error);
    }

private:
    friend struct RoutineTask;
    explicit Routine(Handle handle) : _handle(handle) {}
    Handle _handle;
};

// Whether a routine can have such a parameter. The object that it belongs to counts as the first one: a
// component, or a lambda, which is the only incomplete type at this point.
template <class T>
concept IsOwnObject = !requires {
    sizeof(T);
}
|| std::derived_from<T, Component>;
template <class T>
struct IsSafeInRoutine : std::bool_constant<!std::is_rvalue_reference_v<T>> {};
template <class T>
struct IsSafeInRoutine<const T&> : std::bool_constant<IsOwnObject<T>> {};

template <class... Parameters>
struct std::coroutine_traits<Routine, Parameters...> {
    static_assert((IsSafeInRoutine<Parameters>::value && ...),
                  "a routine takes its arguments by value: a const T& is gone after the first wait");
    using promise_type = Routine::promise_type;
};

// A started routine. co_await waits for its end without owning it: it lives on if the waiting routine is
// stopped.
class RoutineHandle {
public:
    bool IsRunning() const;
    void Stop();

    bool await_ready() const { return !IsRunning(); }
    void await_suspend(Routine::Handle waiting) const;
    void await_resume() const {}

private:
    friend class Routines;
    std::shared_ptr<RoutineTask> _task;
};

// Waits. Each lasts at least until the next frame; only Until checks first and may not wait at all.
struct NextFrame {
    bool await_ready() const { return false; }
    void await_suspend(Routine::Handle waiting) const;
    void await_resume() const {}
};

struct Seconds { // scaled time
    double seconds;
    bool await_ready() const { return false; }
    void await_suspend(Routine::Handle waiting) const;
    void await_resume() const {}
};

struct RealSeconds {
    double seconds;
    bool await_ready() const { return false; }
    void await_suspend(Routine::Handle waiting) const;
    void await_resume() const {}
};

struct PhysicsStep {
    bool await_ready() const { return false; }
    void await_suspend(Routine::Handle waiting) const;
    void await_resume() const {}
};

struct Until {
    std::function<bool()> condition;
    std::exception_ptr error = {}; // thrown by the condition; it is rethrown where the routine waits
    bool await_ready() const { return condition(); }
    void await_suspend(Routine::Handle waiting);
    void await_resume() const {
        if (error) std::rethrow_exception(error);
    }
};

// Gives a variable another value for the duration of a scope: in a routine, until it gets past the scope,
// ends or is stopped.
//
//     Meanwhile busy{_isSpinning, true};
//     co_await Seconds{3};
template <class Variable, class Value>
class [[nodiscard]] Meanwhile {
public:
    Meanwhile(Variable& variable, Value value) : _variable(variable), _before(variable) {
        _variable = std::move(value);
    }
    ~Meanwhile() { _variable = std::move(_before); }
    Meanwhile(const Meanwhile&) = delete;

private:
    Variable& _variable;
    Value _before;
};

// All of the current peer's started routines.
class Routines {
public:
    static RoutineHandle Start(Component& owner, Routine routine);
    static void StopAll(Component& owner);
    static size_t Count();
};
