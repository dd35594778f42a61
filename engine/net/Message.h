// Messages: described records that don't belong to any object. Each type has one handler.
//
//     struct WorldSeedMessage { int value = 0; bool legacy = false; RECORD(WorldSeedMessage); };
//     DESCRIBE_RECORD(WorldSeedMessage, value, legacy)
//
//     NetworkClient::OnMessage<WorldSeedMessage>([](const WorldSeedMessage& message) { … });
//     connection.Send(WorldSeedMessage{seed, false});
//
// On the wire, a message starts with a 16-bit id made from the type's name. If two types have the same id,
// the program ends at startup.
#pragma once

#include "engine/base/Hash.h"
#include "engine/data/Type.h"

#include <cstdint>
#include <string_view>

enum class Channel : int {
    Reliable,  // arrives, in order with everything else that is reliable
    Unreliable // can be lost or overtake others; large ones are sent reliably
};

// Whether a handler also gets messages from connections that haven't been authenticated yet.
enum class Hears { Authenticated, Everyone };

using MessageId = uint16_t;

// A nested type's name is joined with a plus sign.
constexpr MessageId HashMessageName(std::string_view name) {
    size_t nested = name.find("::");
    uint32_t hash = Fnv1a32(name.substr(0, nested));
    if (nested != name.npos) hash = Fnv1a32(name.substr(nested + 2), Fnv1a32("+", hash));
    return MessageId(hash ^ hash >> 16);
}

MessageId RegisterMessage(std::string_view name);
bool IsMessage(MessageId id);            // whether there is such a type
std::string NameOfMessage(MessageId id); // for the log

template <class T>
inline const MessageId MessageIdOf = RegisterMessage(TypeOf<T>().name);
