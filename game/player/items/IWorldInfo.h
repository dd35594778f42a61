// What an object shows to players who look at it, see WorldInfoPanel.
#pragma once

#include "game/player/items/ItemAttribute.h"

#include <vector>

class Transform;

class IWorldInfo {
public:
    virtual ~IWorldInfo() = default;
    virtual bool ShowInfo() const = 0;
    virtual Transform* InfoAnchor() { return nullptr; } // null: the object itself
    virtual std::string GetInfoTitle() const = 0;
    virtual void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const = 0;
};

// What a shop says about a template that it sells: one line for each feature.
class IShopDescribable {
public:
    virtual ~IShopDescribable() = default;
    virtual void GetShopDescription(std::vector<std::string>& lines) const = 0;
};
