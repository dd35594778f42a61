// What a modified host could tell its clients: values that make no sense. No client must crash on them; a
// failing hook affects nothing but itself.
//
//     guest.Do([&] { LyingHost::TellOf(app, random); });             // everything in the guest's copy of an app
//     guest.Do([&] { LyingHost::Tell(clock, 0, float(1e15)); });     // its first field
//     guest.Do([&] { LyingHost::Call(door, "RpcCreak", -1.0f); });
#pragma once

#include "engine/data/Type.h"
#include "engine/data/Wire.h"

class GameObject;
class NetworkComponent;
class Random;
struct Call;

namespace LyingHost {
void TellOf(NetworkComponent& component, Random& random);
// Sets all its fields to that number, if they can hold it.
void TellNumber(NetworkComponent& component, int whole, float real);
// The first item of each is added again and again; then all are removed.
void TellLists(NetworkComponent& component);
void TellField(NetworkComponent& component, int field, const WireWriter& value);
void MakeCall(NetworkComponent& component, std::string_view name, const WireWriter& arguments);
void MakeCall(NetworkComponent& component, const ::Call& call, const WireWriter& arguments);
// The payload of a message that creates a copy of the template, or several such payloads in a row.
void WriteSpawn(WireWriter& message, uint32_t netId, const GameObject& original, bool owned = false);

template <class T>
void Tell(NetworkComponent& component, int field, const T& value) {
    WireWriter writer;
    TypeOf<T>().Write(writer, &value);
    TellField(component, field, writer);
}

template <class... Arguments>
void Call(NetworkComponent& component, std::string_view name, const Arguments&... arguments) {
    WireWriter writer;
    (TypeOf<Arguments>().Write(writer, &arguments), ...);
    MakeCall(component, name, writer);
}
}
