// One row of an item's description of itself.
#pragma once

#include "engine/math/Scalar.h"

#include <string>

enum class ItemAttributeKind { Text, Meter, Plain };

struct ItemAttribute {
    ItemAttributeKind kind = ItemAttributeKind::Text;
    std::string labelKey;  // a text's key; empty for plain rows
    std::string valueText; // as displayed
    float fill = 0;        // for a meter, 0 to 1
    bool warns = false;    // for a meter: it is running out, which costs something
    bool operator==(const ItemAttribute&) const = default;

    static ItemAttribute Text(std::string labelKey, std::string value) {
        return {ItemAttributeKind::Text, std::move(labelKey), std::move(value)};
    }
    static ItemAttribute Meter(std::string labelKey, float fill, std::string value) {
        return {ItemAttributeKind::Meter, std::move(labelKey), std::move(value), Clamp01(fill)};
    }
    static ItemAttribute Meter(std::string labelKey, int current, int max) {
        return Meter(std::move(labelKey), max < 1 ? 0 : float(current) / float(max),
                     std::to_string(current) + "/" + std::to_string(max));
    }
    static ItemAttribute Plain(std::string text) { return {ItemAttributeKind::Plain, "", std::move(text)}; }
};
