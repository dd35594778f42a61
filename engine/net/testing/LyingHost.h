// What a modified host may tell its clients: values that make no sense. No client may crash on them; a hook that fails
// costs only itself.
//
//     guest.Do([&] { LyingHost::TellOf(app, random); });             // all of the guest's copy of an app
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
// All its fields hold that, where they can.
void TellNumber(NetworkComponent& component, int whole, float real);
// The first item of each comes again and again; then all are gone.
void TellLists(NetworkComponent& component);
void TellField(NetworkComponent& component, int field, const WireWriter& value);
void MakeCall(NetworkComponent& component, std::string_view name, const WireWriter& arguments);
void MakeCall(NetworkComponent& component, const ::Call& call, const WireWriter& arguments);
// The payload of a message that makes a copy of the template, or of several such behind each other.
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
