// A hash map that is iterated in the order in which its keys were added, so that peers and runs agree.
//
//     OrderedMap<std::string, int> eggs;
//     eggs["nest"] = 3;
//     if (int* count = eggs.Find("nest")) ++*count;
//     for (auto& [name, count] : eggs) if (count == 0) eggs.Erase(name);
//
// Entries can be added and erased while iterating: erased ones are no longer visited, new ones come last. A
// reference to an entry stays valid until that entry is erased.
//
// Each entry has a node of its own and a slot in a list; an erased one leaves its slot empty. A hash table
// points into the list. When the list has filled the table, both are rebuilt without the empty slots.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

template <class Key, class Value>
class OrderedMap {
public:
    struct Entry {
        const Key key;
        Value value;
    };
    // Strings are looked up without making a copy.
    using Lookup = std::conditional_t<std::is_same_v<Key, std::string>, std::string_view, Key>;

    OrderedMap() = default;
    OrderedMap(OrderedMap&& other) noexcept { Swap(other); }
    OrderedMap(const OrderedMap& other) {
        for (auto& [key, value] : other) Add(key, value);
    }
    OrderedMap(std::initializer_list<std::pair<Key, Value>> entries) {
        for (auto& [key, value] : entries) (*this)[key] = value;
    }
    OrderedMap& operator=(OrderedMap other) noexcept {
        Swap(other);
        return *this;
    }

    size_t Size() const { return _size; }
    bool Empty() const { return _size == 0; }

    Value* Find(const Lookup& key) {
        uint32_t* place = PlaceOf(key);
        return place ? &_slots[*place].entry->value : nullptr;
    }
    const Value* Find(const Lookup& key) const { return const_cast<OrderedMap*>(this)->Find(key); }
    bool Contains(const Lookup& key) const { return Find(key) != nullptr; }

    // The key's value; a new default one is added if necessary.
    Value& operator[](const Lookup& key) {
        Value* value = Find(key);
        return value ? *value : Append(key, Value());
    }

    // Does nothing and returns false if the key already exists.
    bool Add(const Lookup& key, Value value) {
        if (Find(key)) return false;
        Append(key, std::move(value));
        return true;
    }

    bool Erase(const Lookup& key) {
        uint32_t* place = PlaceOf(key);
        if (!place) return false;
        // The node goes last: its destructor can run code that uses this map, and `key` can be its own.
        std::unique_ptr<Entry> entry = std::move(_slots[*place].entry);
        --_size;
        return true;
    }

    void Clear() {
        std::vector<Slot> old = std::move(_slots);
        _slots.clear(), _table.clear(), _size = 0;
    }

    template <class Map, class Item>
    class Iterator {
    public:
        using value_type = std::remove_const_t<Item>;
        using difference_type = ptrdiff_t;

        Iterator() = default;
        explicit Iterator(Map* map) : _map(map) { Settle(); }

        Item& operator*() const { return *_map->_slots[_slot].entry; }
        Item* operator->() const { return _map->_slots[_slot].entry.get(); }
        Iterator& operator++() {
            // The slots can have moved up since. They are still sorted by age.
            auto& slots = _map->_slots;
            if (_slot < slots.size() && slots[_slot].number == _number)
                ++_slot;
            else
                _slot = size_t(std::upper_bound(slots.begin(), slots.end(), _number, Slot::After) -
                               slots.begin());
            Settle();
            return *this;
        }
        Iterator operator++(int) { return std::exchange(*this, ++Iterator(*this)); }
        bool operator==(std::default_sentinel_t) const { return _slot >= _map->_slots.size(); }

    private:
        void Settle() {
            auto& slots = _map->_slots;
            while (_slot < slots.size() && !slots[_slot].entry) ++_slot;
            if (_slot < slots.size()) _number = slots[_slot].number;
        }

        Map* _map = nullptr;
        size_t _slot = 0;
        uint64_t _number = 0;
    };

    auto begin() { return Iterator<OrderedMap, Entry>(this); }
    auto begin() const { return Iterator<const OrderedMap, const Entry>(this); }
    std::default_sentinel_t end() const { return {}; }

private:
    struct Slot {
        uint64_t number; // counts every entry ever added
        std::unique_ptr<Entry> entry;
        static bool After(uint64_t number, const Slot& slot) { return number < slot.number; }
    };
    struct Place {
        uint32_t slot = Free, hash = 0;
    };
    static constexpr uint32_t Free = UINT32_MAX;

    static uint32_t Hash(const Lookup& key) {
        return uint32_t(std::hash<Lookup>()(key) * 0x9E3779B97F4A7C15u >> 32); // spreads plain numbers
    }

    // Where the table points to the key's slot, or null. Erased entries are passed over.
    uint32_t* PlaceOf(const Lookup& key) {
        if (_size == 0) return nullptr;
        uint32_t hash = Hash(key);
        for (size_t i = hash;; ++i) {
            Place& place = _table[i & (_table.size() - 1)];
            if (place.slot == Free) return nullptr;
            if (place.hash != hash) continue;
            const Entry* entry = _slots[place.slot].entry.get();
            if (entry && entry->key == key) return &place.slot;
        }
    }

    void Point(uint32_t slot, uint32_t hash) {
        size_t i = hash;
        while (_table[i & (_table.size() - 1)].slot != Free) ++i;
        _table[i & (_table.size() - 1)] = {slot, hash};
    }

    Value& Append(const Lookup& key, Value&& value) {
        std::unique_ptr<Entry> entry(new Entry{Key(key), std::move(value)});
        if (_slots.size() * 4 >= _table.size() * 3) Rebuild();
        Point(uint32_t(_slots.size()), Hash(entry->key));
        _slots.push_back({_nextNumber++, std::move(entry)});
        ++_size;
        return _slots.back().entry->value;
    }

    void Rebuild() {
        std::erase_if(_slots, [](const Slot& slot) { return !slot.entry; });
        size_t size = 8;
        while (size < _slots.size() * 2) size *= 2;
        _table.assign(size, {});
        for (uint32_t i = 0; i < _slots.size(); ++i) Point(i, Hash(_slots[i].entry->key));
    }

    void Swap(OrderedMap& other) noexcept {
        _slots.swap(other._slots), _table.swap(other._table);
        std::swap(_size, other._size), std::swap(_nextNumber, other._nextNumber);
    }

    std::vector<Slot> _slots; // in order of age
    std::vector<Place> _table;
    size_t _size = 0;
    uint64_t _nextNumber = 0;
};
