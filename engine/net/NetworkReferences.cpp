/*
 * Turns references into net ids while writing and looks them up again while reading. Both
 * directions have to agree on the size: four bytes for the id, and one more for a component whose
 * id isn't 0. FindUnspawned puts a second codec into the writer for a while, which gathers objects
 * that have no id yet.
 */
#include "engine/net/NetworkReferences.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"

namespace {

class References : public ReferenceCodec {
public:
    explicit References(std::vector<NetworkIdentity*>* unspawned = nullptr) : _unspawned(unspawned) {}

private:
    void WriteObject(WireWriter& writer, const Object* object, bool isComponent) override {
        if (!object) return writer.Fixed32(0);
        auto* component = isComponent ? dynamic_cast<const NetworkComponent*>(object) : nullptr;
        const NetworkIdentity* identity = nullptr;
        if (component)
            identity = &component->Identity();
        else if (!isComponent)
            identity = static_cast<const GameObject*>(object)->Get<NetworkIdentity>();

        uint32_t netId = identity ? identity->NetId() : 0;
        // Only an object with an identity can get an id later, so one without isn't gathered.
        if (netId == 0 && identity && _unspawned) {
            _unspawned->push_back(const_cast<NetworkIdentity*>(identity));
        } else if (netId == 0) {
            auto* other = isComponent ? dynamic_cast<const Component*>(object) : nullptr;
            const GameObject& named = other ? other->gameObject : static_cast<const GameObject&>(*object);
            LogWarning("[Network] a reference to '{}' is sent as null, since it is not spawned", named.name);
        }
        writer.Fixed32(netId);
        // Left out after a 0, where ReadObject stops too. Component 2 of object 57 takes five
        // bytes, a null component four.
        if (netId && component) writer.Byte(component->Number());
    }

    Object* ReadObject(WireReader& reader, bool isComponent) override {
        uint32_t netId = reader.Fixed32();
        if (netId == 0) return nullptr;
        // Read before the lookup, so that the reader stands at the next value even if the id is
        // unknown here.
        size_t number = isComponent ? reader.Byte() : 0;
        NetworkIdentity* identity =
            NetworkServer::IsActive() ? NetworkServer::Find(netId) : NetworkClient::Find(netId);
        if (!identity) return nullptr;
        if (!isComponent) return &identity->gameObject;
        const auto& components = identity->Components();
        // The number comes from the wire and can be too high for this object; that reads as null.
        return number < components.size() ? components[number].Get() : nullptr;
    }

    std::vector<NetworkIdentity*>* _unspawned;
};
}

ReferenceCodec& NetworkReferences() {
    static References references;
    return references;
}

std::vector<NetworkIdentity*> FindUnspawned(WireWriter& writer, const std::function<void()>& write) {
    // What `write` writes stays in the writer; only the codec differs meanwhile. An object that is
    // referred to twice is in the result twice.
    std::vector<NetworkIdentity*> unspawned;
    References references(&unspawned);
    ReferenceCodec* outer = std::exchange(writer.references, &references);
    write();
    writer.references = outer;
    return unspawned;
}
