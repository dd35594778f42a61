// A list that the server changes and every client reads, see SyncCollection.
//
//     SyncList<int> cart{this, &ShopApp::OnCartChanged};
//     void OnCartChanged(SyncChange change, int index, const int& old, const int& now); // or without
//     arguments screen.app->cart.Listen(this, [this](SyncChange change, int index, int old, int now) { … });
#pragma once

#include "engine/net/SyncCollection.h"

#include <stdexcept>
#include <utility>

// Holds a vector whose changes are logged for the wire and told to listeners. Changes made by the
// public methods and those read by ReadChange end in Apply, which checks the index, logs the
// change, makes it and then raises a notice. Set comes first where a value may be the same as
// before, and stops there if it is. WriteAll and ReadAll carry the whole contents instead and
// raise no notice.
template <class T>
class SyncList : public SyncCollection {
public:
    using Listener = std::function<void(SyncChange change, int index, const T& old, const T& now)>;

    explicit SyncList(NetworkComponent* component) : SyncCollection(*component) {}
    template <class Component, class Base, class... Parameters>
    SyncList(Component* component, void (Base::*hook)(Parameters...)) : SyncCollection(*component) {
        Listen(component, [component, hook](SyncChange change, int index, const T& old, const T& now) {
            if constexpr (sizeof...(Parameters) == 0)
                (component->*hook)();
            else
                (component->*hook)(change, index, old, now);
        });
    }

    void Listen(const Component* owner, Listener listener) {
        // A Notice holds untyped pointers, since the base class doesn't know T. The casts are
        // right because Apply points both old and now at a T.
        _listeners.Add(owner, [listener = std::move(listener)](const Notice& notice) {
            listener(notice.change, notice.index, *static_cast<const T*>(notice.old),
                     *static_cast<const T*>(notice.now));
        });
    }

    size_t Size() const override { return _items.size(); }
    bool Empty() const { return _items.empty(); }
    const T& operator[](size_t index) const { return _items[index]; }
    auto begin() const { return _items.begin(); }
    auto end() const { return _items.end(); }
    operator const std::vector<T>&() const { return _items; }

    void Add(T item) { Apply(SyncChange::Add, _items.size(), std::move(item)); }
    void Insert(size_t index, T item) { Apply(SyncChange::Insert, index, std::move(item)); }
    // at() throws for an index past the end, before anything is compared or logged. An equal value
    // ends here, with no log entry and no notice.
    void Set(size_t index, T item) {
        const T& old = _items.at(index);
        if (!TypeOf<T>().Equal(&old, &item)) Apply(SyncChange::Set, index, std::move(item));
    }
    void RemoveAt(size_t index) { Apply(SyncChange::Remove, index, T()); }
    void Clear() { Apply(SyncChange::Clear, 0, T()); }

private:
    // Relies on the order of SyncChange: Add, Insert and Set come before Remove and Clear.
    static bool HasItem(SyncChange change) { return change <= SyncChange::Set; }
    static bool HasIndex(SyncChange change) {
        return change != SyncChange::Add && change != SyncChange::Clear;
    }

    void Note(SyncChange change, size_t index, const T& item) {
        Log(change, [&](WireWriter& log) {
            if (HasIndex(change)) WriteIndex(log, index);
            if (HasItem(change)) TypeOf<T>().Write(log, &item);
        });
    }
    // Each item goes out as a Set at its own index. The reader passes those to Set, so its
    // listeners hear only of values that differ.
    void SendAgain() override {
        for (size_t i = 0; i < _items.size(); ++i) Note(SyncChange::Set, i, _items[i]);
    }

    void Apply(SyncChange change, size_t index, T item) {
        bool needsItem = change == SyncChange::Set || change == SyncChange::Remove;
        // Set and Remove need an existing item, the others may also name the end. With two items,
        // Insert at 2 passes and Set at 2 throws. Clear passes 0, which is fine even for an empty
        // list.
        if (index >= _items.size() + !needsItem)
            throw std::out_of_range("an index is past the end of a list");
        // Comes before the change: if the item can't be written, this throws and the list stays as
        // it was.
        Note(change, index, item);

        T old = T();
        auto place = _items.begin() + ptrdiff_t(index);
        if (needsItem) old = std::move(*place);
        // The item is copied, not moved, since listeners get it as the new value below.
        if (change == SyncChange::Set)
            *place = item;
        else if (change == SyncChange::Remove)
            _items.erase(place);
        else if (change == SyncChange::Clear)
            _items.clear();
        else
            _items.insert(place, item);
        _listeners.Raise({change, change == SyncChange::Clear ? -1 : int(index), nullptr, &old, &item});
    }

    void WriteAll(WireWriter& writer) const override { TypeOf<std::vector<T>>().Write(writer, &_items); }
    void ReadAll(WireReader& reader) override {
        TypeOf<std::vector<T>>().Read(reader, &_items);
        CheckSize();
    }
    void ReadChange(SyncChange change, WireReader& reader) override {
        size_t index = change == SyncChange::Add ? _items.size() : 0;
        if (HasIndex(change)) index = ReadIndex(reader, _items.size() + (change == SyncChange::Insert));
        T item = T();
        if (HasItem(change)) TypeOf<T>().Read(reader, &item);
        if (change == SyncChange::Set)
            Set(index, std::move(item));
        else
            Apply(change, index, std::move(item));
    }

    std::vector<T> _items;
};
