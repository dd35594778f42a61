// All objects of a kind in the session, for code that saves them together.
#pragma once

#include "engine/base/Log.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"

template <std::derived_from<Component> T>
std::vector<T*> SavedObjects() {
    std::vector<T*> found = GameObject::FindAll<T>();
    std::erase_if(found, [](const T* each) {
        const auto* identity = each->gameObject.template GetInParents<NetworkIdentity>();
        return !identity || identity->NetId() == 0;
    });
    return found;
}

// Passes the object with this id its record.
template <class Device, class Record>
void Hand(const Record& record, const std::string& id, const std::string& (Device::*idOf)() const) {
    for (Device* device : GameObject::FindAll<Device>())
        if ((device->*idOf)() == id) return device->LoadSaveData(record);
    LogWarning("[SaveManager] save has '{}', the scene doesn't", id);
}
