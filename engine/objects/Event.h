// An event calls its listeners in the order in which they subscribed. If one fails, that is logged and the
// next one runs. Listeners can add or remove listeners while they run; new ones are called from the next time
// on.
//
//     lever.pulled.Add(this, [this](float strength) { Open(strength); });
#pragma once

#include "engine/objects/Object.h"
#include "engine/objects/Peer.h"

#include <functional>
#include <memory>
#include <vector>

class Component;

// What all events have in common, whatever their arguments: it spares hundreds of files from compiling it
// again.
class EventBase {
public:
    void Remove(const void* key);
    size_t Count() const;

protected:
    struct Listener {
        const void* key; // null once removed
        bool owned;
        Ref<const Component> owner;

        Listener(const void* key, bool owned, Ref<const Component> owner)
            : key(key), owned(owned), owner(owner) {}
        virtual ~Listener() = default;
        bool IsGone() const { return !key || (owned && !owner); }
    };
    using Call = void (*)(const Listener& listener, void* arguments);

    void Add(std::shared_ptr<Listener> listener);
    void CallAll(Call call, void* arguments);

private:
    void Forget();

    std::vector<std::shared_ptr<Listener>> _listeners;
    int _raising = 0;
};

template <class... Args>
class Event : public EventBase {
public:
    using Function = std::function<void(Args...)>;

    // The subscription ends with Remove or when its owner does.
    void Add(const Component* owner, Function function) {
        EventBase::Add(std::make_shared<Typed>(owner, true, owner, std::move(function)));
    }

    // For code that belongs to no component; `key` is for Remove.
    void AddStatic(const void* key, Function function) {
        EventBase::Add(std::make_shared<Typed>(key, false, nullptr, std::move(function)));
    }

    void Raise(Args... args) {
        auto tell = [&](const Listener& listener) { static_cast<const Typed&>(listener).function(args...); };
        CallAll([](const Listener& listener,
                   void* arguments) { (*static_cast<decltype(tell)*>(arguments))(listener); },
                &tell);
    }

private:
    struct Typed : Listener {
        Function function;
        Typed(const void* key, bool owned, Ref<const Component> owner, Function function)
            : Listener(key, owned, owner), function(std::move(function)) {}
    };
};
