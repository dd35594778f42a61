// A fast map from 64-bit keys to non-negative integers; -1 means nothing. It is never iterated, so its order doesn't
// matter.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// The key of two vertices, in either order.
inline uint64_t PackEdgeKey(int a, int b) {
    uint32_t low = uint32_t(a < b ? a : b), high = uint32_t(a < b ? b : a);
    return uint64_t(low) << 32 | high;
}

class LongKeyMap {
public:
    int Find(uint64_t key) const { return _slots.empty() ? -1 : _slots[SlotOf(key)].value; }

    // A reference to the value, -1 for a new key. It is valid until the next call.
    int& operator[](uint64_t key) {
        if (_used * 2 >= _slots.size()) Grow();
        Slot& slot = _slots[SlotOf(key)];
        if (slot.key == NoKey) slot.key = key, ++_used;
        return slot.value;
    }

    void Clear() {
        // It shrinks to the size needed, so that clearing never takes longer than filling.
        if (_used * 16 < _slots.size() && _slots.size() > 64) _slots.resize(_slots.size() / 2);
        _slots.assign(_slots.size(), {});
        _used = 0;
    }

private:
    static constexpr uint64_t NoKey = ~uint64_t(0); // that nobody uses
    struct Slot {
        uint64_t key = NoKey;
        int value = -1;
    };

    static uint64_t Hash(uint64_t key) {
        uint64_t mixed = (key ^ key >> 33) * 0xFF51AFD7ED558CCD;
        return mixed ^ mixed >> 33;
    }
    size_t SlotOf(uint64_t key) const {
        size_t i = Hash(key) & (_slots.size() - 1);
        while (_slots[i].key != NoKey && _slots[i].key != key) i = (i + 1) & (_slots.size() - 1);
        return i;
    }
    void Grow() {
        std::vector<Slot> old(_slots.empty() ? 64 : _slots.size() * 2);
        old.swap(_slots);
        _used = 0;
        for (const Slot& slot : old)
            if (slot.value >= 0) _slots[SlotOf(slot.key)] = slot, ++_used;
    }

    std::vector<Slot> _slots;
    size_t _used = 0;
};
