#include "engine/objects/Event.h"

#include "engine/objects/Component.h"

#include <algorithm>

void EventBase::Add(std::shared_ptr<Listener> listener) {
    if (_raising == 0 && _listeners.size() == _listeners.capacity()) Forget(); // some may be long gone
    _listeners.push_back(std::move(listener));
}

void EventBase::Remove(const void* key) {
    for (auto& listener : _listeners)
        if (listener->key == key) listener->key = nullptr;
    if (_raising == 0) Forget();
}

// The list can change while it is called: new listeners are added at the end, removed ones lose their key.
void EventBase::CallAll(Call call, void* arguments) {
    ++_raising;
    for (size_t i = 0, count = _listeners.size(); i < count; ++i) {
        std::shared_ptr<Listener> listener = _listeners[i];
        if (listener->IsGone()) continue;
        Peer::Current().Run("event listener", listener->owner.Get(), [&] { call(*listener, arguments); });
    }
    if (--_raising == 0) Forget();
}

size_t EventBase::Count() const {
    return size_t(std::ranges::count_if(_listeners, [](auto& listener) { return !listener->IsGone(); }));
}

void EventBase::Forget() {
    std::erase_if(_listeners, [](const auto& listener) { return listener->IsGone(); });
}
