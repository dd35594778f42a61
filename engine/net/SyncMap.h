// A map that the server changes and every client reads, see SyncCollection. It keeps the order in which its
// keys were added.
//
//     SyncMap<int, Vector3> places{this, &Board::OnPlacesChanged};
//     void OnPlacesChanged(SyncChange change, const int& key, const Vector3& old, const Vector3& now);
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/SyncCollection.h"

#include <utility>

// Keeps pairs in the order of an OrderedMap, logs changes for the wire and tells listeners. Set
// and Remove decide whether anything changes and which kind of change it is; Apply then logs it,
// makes it and raises a notice. Changes that arrive through ReadChange end there too, while
// ReadAll replaces the whole contents and raises no notice.
template <class Key, class Value>
class SyncMap : public SyncCollection {
public:
    using Listener =
        std::function<void(SyncChange change, const Key& key, const Value& old, const Value& now)>;

    explicit SyncMap(NetworkComponent* component) : SyncCollection(*component) {}
    template <class Component, class Base, class... Parameters>
    SyncMap(Component* component, void (Base::*hook)(Parameters...)) : SyncCollection(*component) {
        Listen(component,
               [component, hook](SyncChange change, const Key& key, const Value& old, const Value& now) {
                   if constexpr (sizeof...(Parameters) == 0)
                       (component->*hook)();
                   else
                       (component->*hook)(change, key, old, now);
               });
    }

    void Listen(const Component* owner, Listener listener) {
        // A map's notice names its entry by key and has -1 as its index. The pointers lead to
        // locals of Apply, so a listener must copy what it wants to keep.
        _listeners.Add(owner, [listener = std::move(listener)](const Notice& notice) {
            listener(notice.change, *static_cast<const Key*>(notice.key),
                     *static_cast<const Value*>(notice.old), *static_cast<const Value*>(notice.now));
        });
    }

    size_t Size() const override { return _entries.Size(); }
    bool Empty() const { return _entries.Empty(); }
    bool Contains(const Key& key) const { return _entries.Contains(key); }
    const Value* Find(const Key& key) const { return _entries.Find(key); }
    auto begin() const { return _entries.begin(); }
    auto end() const { return _entries.end(); }

    // An absent key makes this an Add, a present one a Set. With 3=left in the map, Set(3, "top")
    // is a Set from left to top, and Set(3, "left") does nothing.
    void Set(const Key& key, Value value) {
        const Value* old = Find(key);
        if (old && TypeOf<Value>().Equal(old, &value)) return;
        Apply(old ? SyncChange::Set : SyncChange::Add, key, std::move(value));
    }
    bool Remove(const Key& key) {
        if (!Contains(key)) return false;
        Apply(SyncChange::Remove, key, Value());
        return true;
    }
    void Clear() { Apply(SyncChange::Clear, Key(), Value()); }

private:
    void Note(SyncChange change, const Key& key, const Value& value) {
        Log(change, [&](WireWriter& log) {
            if (change != SyncChange::Clear) TypeOf<Key>().Write(log, &key);
            if (change <= SyncChange::Set) TypeOf<Value>().Write(log, &value);
        });
    }
    // Sent as Set although the reader may lack the key: its own Set then turns the change into an
    // Add.
    void SendAgain() override {
        for (const auto& [key, value] : _entries) Note(SyncChange::Set, key, value);
    }

    // Takes the key by value, since a caller may pass a reference to a key inside the map, which
    // Erase or Clear would destroy before the listeners run.
    void Apply(SyncChange change, Key key, Value value) {
        // Logged first, so that a key or value that can't be written throws while the map is still
        // whole.
        Note(change, key, value);

        Value old = Value();
        // The old value can be moved out, as its entry is overwritten or removed right after.
        if (Value* present = _entries.Find(key)) old = std::move(*present);
        if (change == SyncChange::Clear)
            _entries.Clear();
        else if (change == SyncChange::Remove)
            _entries.Erase(key);
        else
            _entries[key] = value;
        _listeners.Raise({change, -1, &key, &old, &value});
    }

    void WriteAll(WireWriter& writer) const override {
        WriteIndex(writer, _entries.Size());
        for (const auto& [key, value] : _entries) {
            TypeOf<Key>().Write(writer, &key);
            TypeOf<Value>().Write(writer, &value);
        }
    }
    void ReadAll(WireReader& reader) override {
        _entries.Clear();
        // Entries are read in the order in which WriteAll went through them, so adding them one by
        // one gives the same order here.
        for (size_t count = ReadIndex(reader, MostItems); count > 0; --count) {
            Key key = Key();
            TypeOf<Key>().Read(reader, &key);
            TypeOf<Value>().Read(reader, &_entries[key]);
        }
    }
    void ReadChange(SyncChange change, WireReader& reader) override {
        Key key = Key();
        Value value = Value();
        if (change != SyncChange::Clear) TypeOf<Key>().Read(reader, &key);
        if (change <= SyncChange::Set) TypeOf<Value>().Read(reader, &value);
        if (change == SyncChange::Set)
            Set(key, std::move(value));
        else
            Apply(change, std::move(key), std::move(value));
    }

    OrderedMap<Key, Value> _entries;
};
