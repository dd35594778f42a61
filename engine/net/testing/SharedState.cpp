/*
 * Turns the fields and collections of the client's spawned objects into a map of text, so that two
 * states can be compared entry by entry. Read walks the identities and their components, lets each
 * value write its wire bytes, and stores them in hex. A NetIds codec is set on each writer
 * beforehand, so that references come out as net ids rather than as pointers.
 */
#include "engine/net/testing/SharedState.h"

#include "engine/data/Wire.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"

#include <fmt/core.h>

namespace {

class NetIds : public ReferenceCodec {
    // A reference to a component gives the same number as one to its object, since both lead to an
    // identity found through the object's parents. Null, or an object without such an identity,
    // gives 0.
    void WriteObject(WireWriter& writer, const Object* object, bool isComponent) override {
        auto* component = isComponent ? dynamic_cast<const Component*>(object) : nullptr;
        auto* named = component ? &component->gameObject : dynamic_cast<const GameObject*>(object);
        auto* identity = named ? named->GetInParents<NetworkIdentity>(true) : nullptr;
        writer.Fixed32(identity ? identity->NetId() : 0);
    }
    Object* ReadObject(WireReader&, bool) override { return nullptr; }
};

std::string Text(const std::vector<uint8_t>& bytes) {
    std::string text;
    for (uint8_t byte : bytes) text += fmt::format("{:02x}", byte);
    return text;
}
}

std::map<std::string, std::string> SharedState::Read() {
    std::map<std::string, std::string> state;
    NetIds netIds;
    for (const auto& [id, identity] : NetworkClient::Spawned())
        for (const auto& component : identity->Components()) {
            if (!component) continue;
            std::string place = fmt::format("{} {}: {} {}", identity->gameObject.name, id,
                                            component->GetClass().name, component->Number());
            // Makes an entry even for a component without fields or collections, so that its mere
            // presence shows in a comparison.
            state[place];
            for (SyncField* field : component->_fields) {
                const Type& type = field->_operations.type();
                WireWriter writer;
                writer.references = &netIds;
                type.Write(writer, field->ValueAddress());
                // Types that hold references get no JSON; their entry is the hex followed by a
                // space.
                std::string value = type.HoldsReferences() ? "" : ToJson(type, field->ValueAddress());
                state[fmt::format("{} field {}", place, field->_index)] = Text(writer.bytes) + " " + value;
            }
            for (const SyncCollection* collection : component->_collections) {
                WireWriter writer;
                writer.references = &netIds;
                collection->WriteAll(writer);
                state[fmt::format("{} collection {}", place, collection->_index)] = Text(writer.bytes);
            }
        }
    return state;
}
