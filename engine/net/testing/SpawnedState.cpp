/*
 * Maps the place of each field and collection of the client's spawned objects to its bytes in hex.
 * The private lists and writing methods are reached through the Open functions of Insides.h, so
 * the identity itself writes the fields, and each collection writes its own contents.
 */
#include "engine/net/testing/SpawnedState.h"

#include "engine/data/Wire.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/testing/Insides.h"
#include "engine/objects/GameObject.h"

#include <fmt/core.h>

static std::string Text(const std::vector<uint8_t>& bytes) {
    std::string text;
    // Two digits for each byte, with a leading zero: {1, 255} gives "01ff", so different bytes
    // can't give the same text.
    for (uint8_t byte : bytes) text += fmt::format("{:02x}", byte);
    return text;
}

std::map<std::string, std::string> SpawnedState::Read() {
    std::map<std::string, std::string> state;
    for (const auto& [id, identity] : NetworkClient::Spawned())
        for (const auto& component : identity->Components()) {
            if (!component) continue;
            std::string place = fmt::format("{} {}: {} {}", identity->gameObject.name, id,
                                            component->GetClass().name, component->Number());
            state[place];
            int number = 0;
            for (SyncField* field : (*component).*Open(Fields())) {
                WireWriter writer;
                (identity->*Open(WriteField()))(writer, *field);
                // The number is the position in the component's list, from 0, and starts again for
                // the collections.
                state[fmt::format("{} field {}", place, number++)] = Text(writer.bytes);
            }
            number = 0;
            for (SyncCollection* collection : (*component).*Open(Collections())) {
                WireWriter writer;
                (collection->*Open(WriteContents()))(writer);
                state[fmt::format("{} collection {}", place, number++)] = Text(writer.bytes);
            }
        }
    return state;
}
