/*
 * Keeps the table of component classes by name, and the object whose component is being
 * constructed. A Class enters itself in the table when it is constructed, after copying what its
 * base has gathered, so the base must be complete by then.
 */
#include "engine/objects/Class.h"

#include "engine/base/Log.h"
#include "engine/objects/Component.h"

#include <cstdlib>

namespace {
std::unordered_map<std::string_view, const Class*>& Classes() {
    // A local static exists from its first use, so classes can register during static
    // initialization in whatever order their files are initialized. The keys are only views: the
    // characters of each name must outlive the table.
    static std::unordered_map<std::string_view, const Class*> classes;
    return classes;
}

thread_local GameObject* s_constructing = nullptr;
}

Class::Class(const char* name, const Class* base, Component* (*create)(GameObject&), int hooks,
             void (*describe)(Class&))
    : name(name), base(base), hooks(hooks), create(create) {
    // Inherited fields come first and `describe` runs last, so a class adds to its base's
    // description. `hooks` is not inherited here but taken as passed.
    if (base) {
        order = base->order;
        required = base->required;
        operations = base->operations;
        _fields = base->_fields;
    }
    if (!Classes().emplace(name, this).second) {
        LogError("[Class] two component classes are called '{}'", name);
        std::abort();
    }
    if (describe) describe(*this);
}

Class::~Class() = default;

void Class::AddFields(std::span<const Type::Field> fields) {
    _fields.insert(_fields.end(), fields.begin(), fields.end());
}

const Class* Class::Find(std::string_view name) {
    auto found = Classes().find(name);
    return found == Classes().end() ? nullptr : found->second;
}

// Scopes nest: each restores the outer object when it ends, so constructing one object may
// construct another in between. The pointer is separate for each thread.
ConstructionScope::ConstructionScope(GameObject& object) : _outer(s_constructing) {
    s_constructing = &object;
}

ConstructionScope::~ConstructionScope() { s_constructing = _outer; }

// Valid only while a scope is open on this thread; otherwise the pointer is null.
GameObject& ConstructionScope::Object() { return *s_constructing; }
