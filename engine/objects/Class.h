// What the engine knows about a component class: its fixed name, its fields, which hooks it overrides, and
// which other components it needs. A class specifies this once:
//
//     class Door : public Component {            // Door.h
//         COMPONENT(Door, Component);
//         float speed = 90;
//     protected:
//         void Update() override;
//     };
//
//     COMPONENT_CLASS(Door) {                    // Door.cpp
//         FIELDS(speed);
//         type.Requires<Hinge>();
//     }
//
// Fields are set by scene files and copied with the component; a copy creates everything else again in Awake.
#pragma once

#include "engine/data/Type.h"

#include <string_view>
#include <unordered_map>

class Component;
class GameObject;

class Class {
public:
    enum Hook : uint8_t { FixedUpdateHook = 1, UpdateHook = 2, LateUpdateHook = 4 };

    Class(const char* name, const Class* base, Component* (*create)(GameObject&), int hooks,
          void (*describe)(Class&));
    ~Class();

    const char* const name;
    const Class* const base; // null for Component
    int order = 0;           // lower ones run their hooks first
    const int hooks;         // the frame hooks that the class overrides

    bool Is(const Class& other) const {
        for (const Class* c = this; c; c = c->base)
            if (c == &other) return true;
        return false;
    }

    // Null for a class that can't be created, such as an abstract one.
    Component* (*const create)(GameObject&);

    // All described fields, starting with the base class's.
    const std::vector<Type::Field>& Fields() const { return _fields; }
    void AddFields(std::span<const Type::Field> fields);

    template <class T>
    void Requires() {
        required.push_back(&T::StaticClass);
    }
    std::vector<const Class& (*)()> required;

    // Functions without arguments that scene data can bind events to.
    template <class T>
    void Operation(const char* operation, void (T::*function)()) {
        operations[operation] = [function](Component& component) {
            (static_cast<T&>(component).*function)();
        };
    }
    std::unordered_map<std::string_view, std::function<void(Component&)>> operations;

    // What other modules add to a class, such as its network calls. Created on first use.
    template <class T>
    T& Extension() {
        auto& extension = _extensions[&TypeId<T>];
        if (!extension) extension = std::make_shared<T>();
        return *static_cast<T*>(extension.get());
    }
    template <class T>
    const T* FindExtension() const {
        auto found = _extensions.find(&TypeId<T>);
        return found == _extensions.end() ? nullptr : static_cast<const T*>(found->second.get());
    }

    static const Class* Find(std::string_view name);

private:
    template <class T>
    static inline char TypeId = 0;

    std::vector<Type::Field> _fields;
    std::unordered_map<const void*, std::shared_ptr<void>> _extensions;
};

#define COMPONENT(T, Base)                                                                                   \
public:                                                                                                      \
    static const Class& StaticClass();                                                                       \
    const Class& GetClass() const override { return StaticClass(); }                                         \
                                                                                                             \
private:                                                                                                     \
    using Self = T;                                                                                          \
    using Super = Base;                                                                                      \
    static void Describe(Class& type);                                                                       \
    static constexpr int OverriddenHooks() {                                                                 \
        return (std::is_same_v<decltype(&T::FixedUpdate), void (Component::*)()> ? 0                         \
                                                                                 : Class::FixedUpdateHook) | \
               (std::is_same_v<decltype(&T::Update), void (Component::*)()> ? 0 : Class::UpdateHook) |       \
               (std::is_same_v<decltype(&T::LateUpdate), void (Component::*)()> ? 0                          \
                                                                                : Class::LateUpdateHook);    \
    }

#define COMPONENT_CLASS(T)                                                                                   \
    const Class& T::StaticClass() {                                                                          \
        static const Class made(#T, &Super::StaticClass(), CreatorOf<T>(), OverriddenHooks(), &Describe);    \
        return made;                                                                                         \
    }                                                                                                        \
    [[maybe_unused]] static const Class& CLASS_NUMBER(s_class, __COUNTER__) = T::StaticClass();              \
    void T::Describe([[maybe_unused]] Class& type)

#define CLASS_NUMBER(name, number) CLASS_JOIN(name, number)
#define CLASS_JOIN(name, number) name##number

#define FIELDS(...)                                                                                          \
    __VA_OPT__(static const Type::Field described[] = {FOR_EACH(FIELD_ENTRY, __VA_ARGS__)};                  \
               type.AddFields(described))

// The same for private fields: PRIVATE_FIELDS(size) describes `_size` under the name "size".
#define PRIVATE_FIELDS(...)                                                                                  \
    __VA_OPT__(static const Type::Field describedPrivate[] = {FOR_EACH(PRIVATE_FIELD_ENTRY, __VA_ARGS__)};   \
               type.AddFields(describedPrivate))
#define PRIVATE_FIELD_ENTRY(field) {#field, offsetof(Self, _##field), &TypeOf<decltype(Self::_##field)>},

#define OPERATION(name) type.Operation(#name, &Self::name)

// The object that the component under construction will belong to.
class ConstructionScope {
public:
    explicit ConstructionScope(GameObject& object);
    ~ConstructionScope();
    static GameObject& Object();

private:
    GameObject* _outer;
};

template <class T>
Component* CreateComponent(GameObject& object) {
    ConstructionScope scope(object);
    return new T();
}

template <class T>
constexpr auto CreatorOf() -> Component* (*)(GameObject&) {
    if constexpr (std::is_abstract_v<T>)
        return nullptr;
    else
        return &CreateComponent<T>;
}
