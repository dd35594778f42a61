// A hash set that is iterated in the order in which its keys were added. It works like OrderedMap.
#pragma once

#include "engine/base/OrderedMap.h"

// Stores its keys in an ordered map whose values are empty, so hashing, lookup and the order of
// the keys are all left to the map, and the methods only forward to it. Iterating wraps the map's
// iterator and hands out just the key of each entry.
template <class Key>
class OrderedSet {
    struct Nothing {};
    using Map = OrderedMap<Key, Nothing>;

public:
    using Lookup = typename Map::Lookup;

    OrderedSet() = default;
    // A key that is listed twice is kept once, at its first place, because Add refuses the second.
    OrderedSet(std::initializer_list<Key> keys) {
        for (const Key& key : keys) Add(key);
    }

    size_t Size() const { return _map.Size(); }
    bool Empty() const { return _map.Empty(); }
    bool Contains(const Lookup& key) const { return _map.Contains(key); }
    bool Add(const Lookup& key) { return _map.Add(key, {}); } // false if it already exists
    bool Erase(const Lookup& key) { return _map.Erase(key); }
    void Clear() { _map.Clear(); }

    class Iterator {
        using Inner = decltype(std::declval<const Map&>().begin());

    public:
        using value_type = Key;
        using difference_type = ptrdiff_t;

        Iterator() = default;
        explicit Iterator(Inner inner) : _inner(inner) {}
        const Key& operator*() const { return _inner->key; }
        Iterator& operator++() {
            ++_inner;
            return *this;
        }
        // A temporary copy is moved on and stored here, while exchange returns the old position.
        Iterator operator++(int) { return std::exchange(*this, ++Iterator(*this)); }
        bool operator==(std::default_sentinel_t end) const { return _inner == end; }

    private:
        Inner _inner;
    };
    Iterator begin() const { return Iterator(_map.begin()); }
    std::default_sentinel_t end() const { return {}; }

private:
    Map _map;
};
