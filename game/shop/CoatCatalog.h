// The coats that exist. A coat's index is its place here; saves identify it by its id.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/References.h"
#include "engine/ui/canvas/Sprite.h"

struct CoatCatalogEntry {
    std::string id;
    std::string nameKey, taglineKey;
    Color color{1, 1, 1};
    int priceCents = 0; // before tax
    bool ownedByDefault = false;
    std::shared_ptr<Sprite> swatch;
    RECORD(CoatCatalogEntry);
};

struct CoatCatalog {
    static constexpr int MaxEntries = 64; // one bit each; nobody can own any beyond them
    std::vector<CoatCatalogEntry> entries;

    int Count() const { return int(entries.size()); }
    int OwnableCount() const { return std::min(Count(), MaxEntries); }
    const CoatCatalogEntry* At(int index) const { // null out of range
        return index >= 0 && index < Count() ? &entries[size_t(index)] : nullptr;
    }
    uint64_t DefaultOwnedMask() const;
    int DefaultEquippedIndex() const;         // the first that everybody has; -1: none
    Color ColorAt(int index) const;           // white for no coat
    int IndexOf(const std::string& id) const; // -1: none
    std::string IdAt(int index) const;        // empty for no coat

    RECORD(CoatCatalog);
};
