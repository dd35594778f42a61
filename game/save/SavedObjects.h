// The session's objects of a kind, for those who save them all at once. Most of what stands in a scene, such as the
// pieces of the egg's shell, is no object of the session, and need not be searched.
#pragma once

#include "engine/base/Log.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"

template <std::derived_from<Component> T>
std::vector<T*> SavedObjects() {
    std::vector<T*> found;
    for (auto& [netId, identity] : NetworkServer::Spawned()) {
        if constexpr (std::derived_from<T, NetworkComponent>) {
            for (const Ref<NetworkComponent>& component : identity->Components())
                if (component && component->gameObject.IsActive() &&
                    component->GetClass().Is(T::StaticClass()))
                    found.push_back(static_cast<T*>(component.Get()));
        } else if (T* component = identity->gameObject.IsActive() ? identity->gameObject.Get<T>() : nullptr) {
            found.push_back(component);
        }
    }
    return found;
}

// Hands the object of that id its record.
template <class Device, class Record>
void Hand(const Record& record, const std::string& id, const std::string& (Device::*idOf)() const) {
    for (Device* device : GameObject::FindAll<Device>())
        if ((device->*idOf)() == id) return device->LoadSaveData(record);
    LogWarning("[SaveManager] save has '{}', the scene doesn't", id);
}
