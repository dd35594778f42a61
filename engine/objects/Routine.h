// Sequences over several frames, written as one function:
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
// inactive. Stopped from outside, its locals are destroyed at once; what runs at that moment goes on to its
// next wait first. An error ends that routine only, and is logged.
//
// It takes its arguments by value: what a `const T&` names is mostly gone after the first wait, so that such a
// function does not compile. A `T&` is for what surely lives longer.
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

    // co_await Step(): starts at once, and the caller goes on in the frame in which it ends.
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

// Whether a routine may have such a parameter. The object that it belongs to counts as the first one: a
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

// A started routine. To co_await it waits for its end without owning it: it lives on when the waiting one is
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

// Waits. Each lasts at least until the next frame; only Until looks first and may not wait at all.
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
    std::exception_ptr error = {}; // of the condition: it comes out where the routine waits
    bool await_ready() const { return condition(); }
    void await_suspend(Routine::Handle waiting);
    void await_resume() const {
        if (error) std::rethrow_exception(error);
    }
};

// Gives a variable another value for as long as a scope lasts: in a routine until it goes on, ends or is stopped.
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

// All started routines of the current peer.
class Routines {
public:
    static RoutineHandle Start(Component& owner, Routine routine);
    static void StopAll(Component& owner);
    static size_t Count();
};
