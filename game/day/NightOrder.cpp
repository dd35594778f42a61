#include "game/day/NightOrder.h"

#include "engine/objects/OrderedSteps.h"
#include "engine/objects/Peer.h"

namespace {
struct Work {
    void (*function)() = nullptr;
    Routine (*routine)() = nullptr;
};

OrderedSteps<NightStep, Work>& Steps() {
    static OrderedSteps<NightStep, Work> steps;
    return steps;
}

Routine RunLasting(const char* name, Routine (*routine)()) {
    std::exception_ptr error;
    try {
        co_await routine();
    } catch (...) {
        error = std::current_exception();
    }
    if (error) Peer::Current().Run(name, nullptr, [&] { std::rethrow_exception(error); }); // which logs it
}
}

NightHook::NightHook(NightStep step, const char* name, void (*function)(), int order) {
    Steps().Add(step, {order, name, {.function = function}});
}

NightHook::NightHook(NightStep step, const char* name, Routine (*routine)(), int order) {
    Steps().Add(step, {order, name, {.routine = routine}});
}

Routine NightHook::RunAll() {
    for (int step = 0; step < int(NightStep::Count); ++step)
        for (const auto& hook : Steps()[NightStep(step)])
            if (hook.function.routine)
                co_await RunLasting(hook.name, hook.function.routine);
            else
                Peer::Current().Run(hook.name, nullptr, hook.function.function);
}
