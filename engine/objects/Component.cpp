#include "engine/objects/Component.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Routine.h"
#include "engine/objects/World.h"

Component::Component() : gameObject(ConstructionScope::Object()), transform(gameObject.transform) {}

Component::~Component() = default;

const Class& Component::StaticClass() {
    static const Class made("Component", nullptr, nullptr, 0, nullptr);
    return made;
}

void Component::SetEnabled(bool enabled) {
    if (_enabled == enabled) return;
    _enabled = enabled;
    if (!gameObject.IsTemplate()) World::Current().UpdateActivity(*this);
}

RoutineHandle Component::StartRoutine(Routine routine) { return Routines::Start(*this, std::move(routine)); }

void Component::StopRoutines() { Routines::StopAll(*this); }
