#include "game/shop/CoatCatalog.h"

#include <algorithm>

DESCRIBE_RECORD(CoatCatalogEntry, id, nameKey, taglineKey, color, priceCents, ownedByDefault, swatch)
DESCRIBE_RECORD(CoatCatalog, entries)

uint64_t CoatCatalog::DefaultOwnedMask() const {
    uint64_t mask = 0;
    for (int i = 0; i < OwnableCount(); ++i)
        if (At(i)->ownedByDefault) mask |= uint64_t(1) << i;
    return mask;
}

int CoatCatalog::DefaultEquippedIndex() const {
    for (int i = 0; i < OwnableCount(); ++i)
        if (At(i)->ownedByDefault) return i;
    return -1;
}

Color CoatCatalog::ColorAt(int index) const { return At(index) ? At(index)->color : Color(1, 1, 1); }
std::string CoatCatalog::IdAt(int index) const { return At(index) ? At(index)->id : ""; }

int CoatCatalog::IndexOf(const std::string& id) const {
    auto found = std::ranges::find(entries, id, &CoatCatalogEntry::id);
    return id.empty() || found == entries.end() ? -1 : int(found - entries.begin());
}
