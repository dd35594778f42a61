// A set that the server changes and every client reads, see SyncCollection. It keeps the order in which its
// items were added.
//
//     SyncSet<std::string> revealed{this, &Clearances::OnRevealed};
//     void OnRevealed(SyncChange change, const std::string& item);
#pragma once

#include "engine/base/OrderedSet.h"
#include "engine/net/SyncCollection.h"

#include <utility>

// Keeps distinct items in the order of an OrderedSet, logs changes for the wire and tells
// listeners. Add and Remove ask Contains first, so adding a present item or removing an absent one
// causes neither a log entry nor a notice. What passes goes to Apply, which logs, changes and
// raises in that order; ReadChange leads there as well. ReadAll fills the set without a notice.
template <class T>
class SyncSet : public SyncCollection {
public:
    using Listener = std::function<void(SyncChange change, const T& item)>; // the item means nothing on Clear

    explicit SyncSet(NetworkComponent* component) : SyncCollection(*component) {}
    template <class Component, class Base, class... Parameters>
    SyncSet(Component* component, void (Base::*hook)(Parameters...)) : SyncCollection(*component) {
        Listen(component, [component, hook](SyncChange change, const T& item) {
            if constexpr (sizeof...(Parameters) == 0)
                (component->*hook)();
            else
                (component->*hook)(change, item);
        });
    }

    void Listen(const Component* owner, Listener listener) {
        // A set has no old and new value, so the item travels as the notice's key and the other
        // pointers are null.
        _listeners.Add(owner, [listener = std::move(listener)](const Notice& notice) {
            listener(notice.change, *static_cast<const T*>(notice.key));
        });
    }

    size_t Size() const override { return _items.Size(); }
    bool Empty() const { return _items.Empty(); }
    bool Contains(const T& item) const { return _items.Contains(item); }
    auto begin() const { return _items.begin(); }
    auto end() const { return _items.end(); }

    // False if nothing has changed.
    bool Add(T item) { return !Contains(item) && Apply(SyncChange::Add, std::move(item)); }
    // Takes the item by value, so that one taken from the set itself outlives Erase and still
    // reaches the listeners.
    bool Remove(T item) { return Contains(item) && Apply(SyncChange::Remove, std::move(item)); }
    void Clear() { Apply(SyncChange::Clear, T()); }

private:
    bool Apply(SyncChange change, T item) {
        // A Clear is written without an item. If writing throws, the set hasn't changed yet.
        Log(change, [&](WireWriter& log) {
            if (change != SyncChange::Clear) TypeOf<T>().Write(log, &item);
        });
        if (change == SyncChange::Clear)
            _items.Clear();
        else if (change == SyncChange::Remove)
            _items.Erase(item);
        else
            _items.Add(item);
        _listeners.Raise({change, -1, &item, nullptr, nullptr});
        // Never false, which lets Add and Remove end in a single expression.
        return true;
    }

    void WriteAll(WireWriter& writer) const override {
        WriteIndex(writer, _items.Size());
        for (const T& item : _items) TypeOf<T>().Write(writer, &item);
    }
    void ReadAll(WireReader& reader) override {
        _items.Clear();
        for (size_t count = ReadIndex(reader, MostItems); count > 0; --count) {
            T item = T();
            TypeOf<T>().Read(reader, &item);
            _items.Add(item);
        }
    }
    void ReadChange(SyncChange change, WireReader& reader) override {
        T item = T();
        if (change != SyncChange::Clear) TypeOf<T>().Read(reader, &item);
        // Doesn't ask Contains: the sender logs an Add or Remove only if it changed its own set.
        Apply(change, std::move(item));
    }

    OrderedSet<T> _items;
};
