// A value that the server writes and every client reads.
//
//     Sync<int> balance{this};
//     Sync<int> index{this, -1};                         // starts at -1
//     Sync<std::string> name{this, &Player::OnNameChanged};
//     void OnNameChanged(const std::string& old, const std::string& now);  // or without arguments
//
// The change hook runs on every client, once all values of the same update have arrived. On the host it runs
// inside the assignment. A client can write to its own copy: no hook runs, and the server's next value
// replaces it.
#pragma once

#include "engine/data/Type.h"

#include <concepts>
#include <memory>
#include <utility>

class NetworkComponent;
class WireReader;
class WireWriter;

class SyncField {
public:
    SyncField(const SyncField&) = delete;
    SyncField& operator=(const SyncField&) = delete;

protected:
    // A hook as if it were any member function of the component, and the function that knows its real type.
    using Hook = void (NetworkComponent::*)();
    using CallHook = void (*)(NetworkComponent& component, Hook hook, const void* old, const void* now);
    using Value = std::unique_ptr<void, void (*)(void*)>;

    // What the engine has to know about the value's type beyond its description.
    struct Operations {
        const Type& (*type)();
        Value (*clone)(const void* value);
    };

    SyncField(NetworkComponent& component, const Operations& operations, size_t valueOffset,
              Hook hook = nullptr, CallHook callHook = nullptr);

    void CheckSize(const void* value) const; // throws WireError if it is too long to send
    // Notes a new value for the clients. Returns whether the hook has to run now.
    bool Changed();
    void RunHook(const void* old, const void* now);

private:
    friend class NetworkIdentity;

    void* ValueAddress() { return reinterpret_cast<char*>(this) + _valueOffset; }

    NetworkComponent& _component;
    const Operations& _operations;
    Hook _hook;
    CallHook _callHook;
    uint16_t _valueOffset;
    uint8_t _index; // among the component's fields
    bool _inHook = false;
};

template <class T>
class Sync : public SyncField {
public:
    template <std::derived_from<NetworkComponent> Component>
    explicit Sync(Component* component, T initial = T())
        : SyncField(*component, s_operations, Offset()), _value(std::move(initial)) {}

    template <class Component, class Base, class Parameter>
    requires std::derived_from<Component, Base> Sync(Component* component, T initial,
                                                     void (Base::*hook)(Parameter, Parameter))
        : SyncField(*component, s_operations, Offset(), reinterpret_cast<Hook>(hook),
                    [](NetworkComponent& component, Hook hook, const void* old, const void* now) {
                        auto function = reinterpret_cast<void (Base::*)(Parameter, Parameter)>(hook);
                        (static_cast<Base&>(component).*function)(*static_cast<const T*>(old),
                                                                  *static_cast<const T*>(now));
                    }),
          _value(std::move(initial)) {}

    template <class Component, class Base>
    requires std::derived_from<Component, Base> Sync(Component* component, T initial, void (Base::*hook)())
        : SyncField(*component, s_operations, Offset(), reinterpret_cast<Hook>(hook),
                    [](NetworkComponent& component, Hook hook, const void*, const void*) {
                        (static_cast<Base&>(component).*reinterpret_cast<void (Base::*)()>(hook))();
                    }),
          _value(std::move(initial)) {}

    template <class Component, class Base, class... Parameters>
    Sync(Component* component, void (Base::*hook)(Parameters...)) : Sync(component, T(), hook) {}

    operator const T&() const { return _value; }
    const T& Get() const { return _value; }

    // Lets references and lists be used as if they were the field itself.
    auto operator->() const {
        if constexpr (requires { _value.operator->(); })
            return _value.operator->();
        else
            return &_value;
    }
    explicit operator bool() const requires std::is_class_v<T> && std::constructible_from<bool, const T&> {
        return bool(_value);
    }
    template <class U>
    bool operator==(const U& other) const {
        return _value == other;
    }

    Sync& operator=(T value) {
        if (TypeOf<T>().Equal(&_value, &value)) return *this;
        if constexpr (!std::is_trivially_copyable_v<T>) CheckSize(&value);
        std::swap(_value, value); // `value` is the old one now
        if (!Changed()) return *this;
        T now = _value; // the hook can set this field again
        RunHook(&value, &now);
        return *this;
    }
    Sync& operator=(const Sync& other) { return *this = other._value; }
    template <class U>
    Sync& operator+=(const U& more) {
        return *this = T(_value + more);
    }
    template <class U>
    Sync& operator-=(const U& less) {
        return *this = T(_value - less);
    }

private:
    static constexpr Operations s_operations{&TypeOf<T>, [](const void* value) {
                                                 return Value(new T(*static_cast<const T*>(value)),
                                                              [](void* old) { delete static_cast<T*>(old); });
                                             }};
    static size_t Offset() { return offsetof(Sync, _value); }

    template <class U>
    friend const Type& DescribeType(const Sync<U>*);

    T _value;
};

// A synchronised value can be among a component's described fields: content then sets its first value.
const Type& MakeSyncType(const Type& value, size_t size, size_t valueOffset);

template <class T>
const Type& DescribeType(const Sync<T>*) {
    static const Type& type = MakeSyncType(TypeOf<T>(), sizeof(Sync<T>), Sync<T>::Offset());
    return type;
}
