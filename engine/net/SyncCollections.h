// Lists, sets and maps that the server changes and every client reads. Each change travels by itself, in
// order, and none are merged. Whoever listens hears of each one, on the host at once:
//
//     SyncList<int> cart{this, &ShopApp::OnCartChanged};
//     void OnCartChanged(SyncChange change, int index, const int& old, const int& now);
//     screen.app->cart.Listen(this, [this](SyncChange change, int index, int old, int now) { … });
//
// The first contents that a client gets with the object raise no notice. Sets and maps keep the order in
// which their keys came.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/data/Type.h"
#include "engine/objects/Event.h"

#include <algorithm>
#include <stdexcept>
#include <utility>
#include <vector>

class NetworkComponent;
class WireReader;
class WireWriter;

// The order matters. Changes up to Set bring a new value and the later ones don't, which the code
// below tests with <=. The number is also what is sent, and a reader refuses one above Clear.
enum class SyncChange : uint8_t { Add, Insert, Set, Remove, Clear };

// The derived classes hold the items, and both the server's calls and the changes a client
// receives end in their Apply. It logs the change, makes it and then raises the notice, in that
// order.
class SyncCollection {
public:
    // The component keeps a pointer to each of its collections, so one has to stay where it was
    // constructed.
    SyncCollection(const SyncCollection&) = delete;
    SyncCollection& operator=(const SyncCollection&) = delete;

    // Ends what `owner` hears.
    void StopListening(const Component* owner) { _listeners.Remove(owner); }

protected:
    // Carries items of any type as bare pointers, which each collection's Listen casts back. They
    // point to variables of Apply, so they hold only while the notice is raised. A list leaves
    // `key` null, and a set puts its item there and leaves `old` and `now` null.
    struct Notice {
        SyncChange change;
        int index; // −1 when the change has none
        const void *key, *old, *now;
    };

    explicit SyncCollection(NetworkComponent& component);
    virtual ~SyncCollection();

    // Notes a change for the clients, before it is made. Throws where only the server may change it.
    void Log(SyncChange change, const std::function<void(WireWriter&)>& writeDetails);

    static size_t ReadIndex(WireReader& reader, size_t size); // throws WireError unless it is below `size`
    static void WriteIndex(WireWriter& writer, size_t index);

    Event<const Notice&> _listeners;

private:
    friend class NetworkIdentity;

    // WriteAll and ReadAll carry the complete contents and have to agree on their format. ReadAll
    // fills the items directly and not through Apply, which is why it raises no notice.
    virtual void WriteAll(WireWriter& writer) const = 0;
    virtual void ReadAll(WireReader& reader) = 0;
    // Has to read exactly what Apply logged for the same change. Changes follow each other without
    // lengths between them, so one byte too many or too few would garble all that come after.
    virtual void ReadChange(SyncChange change, WireReader& reader) = 0;

    void WriteChanges(WireWriter& writer);
    void ReadChanges(WireReader& reader);
    void ForgetChanges();

    NetworkComponent& _component;
    uint8_t _index; // among the component's collections
    // Set while received changes are applied. They go through Apply like the server's own, and Log
    // then has to let them pass without noting them again.
    bool _reading = false;
    uint32_t _changes = 0;            // that wait to be sent,
    std::unique_ptr<WireWriter> _log; // and what they are
};

// A list whose items can only be read from outside. Each way to change it goes through Apply, so
// no change escapes the log.
template <class T>
class SyncList : public SyncCollection {
public:
    using Listener = std::function<void(SyncChange change, int index, const T& old, const T& now)>;

    explicit SyncList(NetworkComponent* component) : SyncCollection(*component) {}
    // The hook becomes a listener that the component itself owns. It takes either no arguments or
    // all four.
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
        _listeners.Add(owner, [listener = std::move(listener)](const Notice& notice) {
            listener(notice.change, notice.index, *static_cast<const T*>(notice.old),
                     *static_cast<const T*>(notice.now));
        });
    }

    size_t Size() const { return _items.size(); }
    bool Empty() const { return _items.empty(); }
    // Doesn't check the index, unlike Set, RemoveAt and Insert, which throw if it is past the end.
    const T& operator[](size_t index) const { return _items[index]; }
    auto begin() const { return _items.begin(); }
    auto end() const { return _items.end(); }
    operator const std::vector<T>&() const { return _items; }

    // The item comes by value, so adding one of the list's own items works even if the vector
    // moves its storage.
    void Add(T item) { Apply(SyncChange::Add, _items.size(), std::move(item)); }
    void Insert(size_t index, T item) { Apply(SyncChange::Insert, index, std::move(item)); }
    // Setting an equal item sends nothing and tells nobody.
    void Set(size_t index, T item) {
        const T& old = _items.at(index);
        if (!TypeOf<T>().Equal(&old, &item)) Apply(SyncChange::Set, index, std::move(item));
    }
    // The empty item only fills the parameter. It isn't sent, but listeners get it as `now`.
    void RemoveAt(size_t index) { Apply(SyncChange::Remove, index, T()); }
    // Clearing an empty list is still a change: it is sent, and listeners hear of it.
    void Clear() { Apply(SyncChange::Clear, 0, T()); }

private:
    static bool HasItem(SyncChange change) { return change <= SyncChange::Set; }
    // Add needs no index, because the reader puts the item at the end of its own list.
    static bool HasIndex(SyncChange change) {
        return change != SyncChange::Add && change != SyncChange::Clear;
    }

    void Apply(SyncChange change, size_t index, T item) {
        bool needsItem = change == SyncChange::Set || change == SyncChange::Remove;
        // Set and Remove need an item at the index, while the others can also name the place after
        // the last one. With 3 items, Set at 3 throws, but Insert at 3 appends.
        if (index >= _items.size() + !needsItem)
            throw std::out_of_range("an index is past the end of a list");
        // Logged before the list is touched, so if this throws, the list is unchanged and no
        // listener was told.
        Log(change, [&](WireWriter& log) {
            if (HasIndex(change)) WriteIndex(log, index);
            if (HasItem(change)) TypeOf<T>().Write(log, &item);
        });

        T old = T();
        auto place = _items.begin() + ptrdiff_t(index);
        // Taken out before it is overwritten or erased, because listeners get it as `old`. For the
        // other changes `old` stays an empty item.
        if (needsItem) old = std::move(*place);
        if (change == SyncChange::Set)
            *place = item;
        else if (change == SyncChange::Remove)
            _items.erase(place);
        else if (change == SyncChange::Clear)
            _items.clear();
        else
            _items.insert(place, item);
        // Raised last, so listeners find the list already changed. `item` was copied into the list
        // and not moved, since it is needed here as `now`.
        _listeners.Raise({change, change == SyncChange::Clear ? -1 : int(index), nullptr, &old, &item});
    }

    void WriteAll(WireWriter& writer) const override { TypeOf<std::vector<T>>().Write(writer, &_items); }
    void ReadAll(WireReader& reader) override { TypeOf<std::vector<T>>().Read(reader, &_items); }
    void ReadChange(SyncChange change, WireReader& reader) override {
        size_t index = change == SyncChange::Add ? _items.size() : 0;
        // An index from the network has the same limits as in Apply: with 3 items, Insert takes up
        // to 3, Set and Remove up to 2. A bad one is a WireError here, before Apply could throw
        // out_of_range.
        if (HasIndex(change)) index = ReadIndex(reader, _items.size() + (change == SyncChange::Insert));
        T item = T();
        if (HasItem(change)) TypeOf<T>().Read(reader, &item);
        Apply(change, index, std::move(item));
    }

    std::vector<T> _items;
};

// Works as the list does, but a key takes the place of the index, and Insert isn't among the
// changes that it makes.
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
        _listeners.Add(owner, [listener = std::move(listener)](const Notice& notice) {
            listener(notice.change, *static_cast<const Key*>(notice.key),
                     *static_cast<const Value*>(notice.old), *static_cast<const Value*>(notice.now));
        });
    }

    size_t Size() const { return _entries.Size(); }
    bool Empty() const { return _entries.Empty(); }
    bool Contains(const Key& key) const { return _entries.Contains(key); }
    const Value* Find(const Key& key) const { return _entries.Find(key); }
    auto begin() const { return _entries.begin(); }
    auto end() const { return _entries.end(); }

    // Whether the key is there decides between Add and Set, so listeners can tell a new entry from
    // a changed one. An equal value does nothing.
    void Set(const Key& key, Value value) {
        const Value* old = Find(key);
        if (old && TypeOf<Value>().Equal(old, &value)) return;
        Apply(old ? SyncChange::Set : SyncChange::Add, key, std::move(value));
    }
    // For a missing key it returns false, and nothing is sent.
    bool Remove(const Key& key) {
        if (!Contains(key)) return false;
        Apply(SyncChange::Remove, key, Value());
        return true;
    }
    void Clear() { Apply(SyncChange::Clear, Key(), Value()); }

private:
    // The key is a copy, so it still holds for the notice if the caller passed a reference to the
    // key of the entry being erased.
    void Apply(SyncChange change, Key key, Value value) {
        Log(change, [&](WireWriter& log) {
            // Clear sends neither key nor value, and Remove only the key.
            if (change != SyncChange::Clear) TypeOf<Key>().Write(log, &key);
            if (change <= SyncChange::Set) TypeOf<Value>().Write(log, &value);
        });

        Value old = Value();
        // The old value is moved out before its entry is overwritten or erased. For a new key it
        // stays an empty value.
        if (Value* present = _entries.Find(key)) old = std::move(*present);
        if (change == SyncChange::Clear)
            _entries.Clear();
        else if (change == SyncChange::Remove)
            _entries.Erase(key);
        else
            _entries[key] = value;
        _listeners.Raise({change, -1, &key, &old, &value});
    }

    // Writes the count and then the pairs in the map's order, so a client that reads them gets the
    // same order.
    void WriteAll(WireWriter& writer) const override {
        WriteIndex(writer, _entries.Size());
        for (const auto& [key, value] : _entries) {
            TypeOf<Key>().Write(writer, &key);
            TypeOf<Value>().Write(writer, &value);
        }
    }
    void ReadAll(WireReader& reader) override {
        _entries.Clear();
        // ReadIndex serves to read a count here, and SIZE_MAX leaves it practically without a
        // limit. If a key came twice, the later value would replace the earlier one.
        for (size_t count = ReadIndex(reader, SIZE_MAX); count > 0; --count) {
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
        Apply(change, std::move(key), std::move(value));
    }

    OrderedMap<Key, Value> _entries;
};

// A set's item is its key as well, so it travels in the notice's `key`, and there are no old and
// new values to tell of.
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
        _listeners.Add(owner, [listener = std::move(listener)](const Notice& notice) {
            listener(notice.change, *static_cast<const T*>(notice.key));
        });
    }

    size_t Size() const { return _items.Size(); }
    bool Empty() const { return _items.Empty(); }
    bool Contains(const T& item) const { return _items.Contains(item); }
    auto begin() const { return _items.begin(); }
    auto end() const { return _items.end(); }

    // False when nothing changed.
    bool Add(T item) { return !Contains(item) && Apply(SyncChange::Add, std::move(item)); }
    // Apply runs only if the item is there, and it always returns true, so the result says whether
    // the set changed. Add works the same way with the opposite test.
    bool Remove(T item) { return Contains(item) && Apply(SyncChange::Remove, std::move(item)); }
    void Clear() { Apply(SyncChange::Clear, T()); }

private:
    // The item is the function's own copy, so it outlives its removal from the set and can still
    // go to the listeners.
    bool Apply(SyncChange change, T item) {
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
        return true;
    }

    void WriteAll(WireWriter& writer) const override {
        WriteIndex(writer, _items.Size());
        for (const T& item : _items) TypeOf<T>().Write(writer, &item);
    }
    void ReadAll(WireReader& reader) override {
        _items.Clear();
        for (size_t count = ReadIndex(reader, SIZE_MAX); count > 0; --count) {
            T item = T();
            TypeOf<T>().Read(reader, &item);
            _items.Add(item);
        }
    }
    // Clear comes without an item, so the empty one is passed on. That is why listeners can't use
    // it.
    void ReadChange(SyncChange change, WireReader& reader) override {
        T item = T();
        if (change != SyncChange::Clear) TypeOf<T>().Read(reader, &item);
        Apply(change, std::move(item));
    }

    OrderedSet<T> _items;
};
