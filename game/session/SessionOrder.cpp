#include "game/session/SessionOrder.h"

#include "engine/objects/OrderedSteps.h"
#include "engine/objects/Peer.h"

static OrderedSteps<SessionStep>& Steps() {
    static OrderedSteps<SessionStep> steps;
    return steps;
}

SessionHook::SessionHook(SessionStep step, const char* name, void (*function)(), int order) {
    Steps().Add(step, {order, name, function});
}

void SessionHook::Run(SessionStep step) {
    for (const OrderedStep& hook : Steps()[step]) Peer::Current().Run(hook.name, nullptr, hook.function);
}
