// An event calls its listeners in the order in which they subscribed. A failing one is logged and the next
// runs. A listener may add or remove listeners meanwhile; those added are called from the next time on.
//
//     lever.pulled.Add(this, [this](float strength) { Open(strength); });
#pragma once

#include "engine/objects/Object.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

class Component;

template <class... Args>
class Event {
public:
    using Function = std::function<void(Args...)>;

    // The subscription ends with Remove or with its owner's life.
    void Add(const Component* owner, Function function) {
        _listeners.push_back(std::make_shared<Listener>(owner, true, owner, std::move(function)));
    }

    // For code that belongs to no component; `key` is what Remove takes.
    void AddStatic(const void* key, Function function) {
        _listeners.push_back(std::make_shared<Listener>(key, false, nullptr, std::move(function)));
    }

    void Remove(const void* key) {
        for (auto& listener : _listeners)
            if (listener->key == key) listener->key = nullptr;
        if (_raising == 0) Forget();
    }

    void Raise(Args... args) {
        // The list may change while it is called: what is added comes behind the end, what is removed loses
        // its key.
        ++_raising;
        for (size_t i = 0, count = _listeners.size(); i < count; ++i) {
            std::shared_ptr<Listener> listener = _listeners[i];
            if (listener->IsGone()) continue;
            Peer::Current().Run("event listener", listener->owner.Get(),
                                [&] { listener->function(args...); });
        }
        if (--_raising == 0) Forget();
    }

    size_t Count() const {
        return size_t(std::count_if(_listeners.begin(), _listeners.end(),
                                    [](auto& listener) { return !listener->IsGone(); }));
    }

private:
    struct Listener {
        const void* key; // none once removed
        bool owned;
        Ref<const Component> owner;
        Function function;

        Listener(const void* key, bool owned, Ref<const Component> owner, Function function)
            : key(key), owned(owned), owner(owner), function(std::move(function)) {}
        bool IsGone() const { return !key || (owned && !owner); }
    };

    void Forget() {
        std::erase_if(_listeners, [](const auto& listener) { return listener->IsGone(); });
    }

    std::vector<std::shared_ptr<Listener>> _listeners;
    int _raising = 0;
};
