// The network calls of component classes: plain member functions, listed once in the class's description.
//
//     COMPONENT_CLASS(Door) {
//         COMMAND(CmdToggle, AnyClient);
//         RPC(RpcCreak, ExcludeOwner | Unreliable);
//         TARGET(TargetHint);
//     }
//
// On the wire a call is its place in the class's list, the base class's calls first, then its arguments.
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/Class.h"

#include <tuple>

class Connection;
class NetworkComponent;
class WireReader;
class WireWriter;

struct Call {
    enum Kind : uint8_t { Command, ClientCall, TargetCall };
    enum Option : uint8_t { AnyClient = 1, ExcludeOwner = 2, Unreliable = 4 };

    using Run = void (*)(void* body);
    // Reads the arguments, then runs the function as game code.
    using Receive = void (*)(const Call& call, NetworkComponent& component, Connection& other,
                             WireReader& reader);

    const char* name;
    Kind kind;
    int options;
    uint8_t index;
    std::vector<const Type& (*)()> arguments;
    Receive receive;

    void Write(WireWriter& writer, const NetworkComponent& component, const void* const* values) const;
    // For Receive: the message must end here; then `run` is game code of the component.
    void RunBody(NetworkComponent& component, WireReader& reader, Run run, void* body) const;
};

// The calls of one class, those of its base class first.
class CallTable {
public:
    std::vector<const Call*> calls;

    static CallTable& Of(Class& type);
    static const CallTable* Find(const Class& type);
    void Add(const Call*& slot, Call call);

    // Every function that is sent somewhere must stand in its class's table. The program ends at its start
    // when one is missing.
    static bool Expect(const Call* const& slot, const char* function);
};

// What the templates know of a function. A first parameter of type Connection& is no argument: it is the
// client that a target call goes to, the server on that client, or the sender of a command.
template <auto Function>
struct CallSlot {
    static inline const Call* call = nullptr;
    static const char* Name() { return __PRETTY_FUNCTION__; }
    static inline const bool expected = CallTable::Expect(call, Name());
};

template <bool TakesConnection, auto Function, class T, class... Arguments>
struct CallFunction {
    static constexpr bool takesConnection = TakesConnection;

    static void Receive(const Call& call, NetworkComponent& component, Connection& other,
                        WireReader& reader) {
        std::tuple<std::decay_t<Arguments>...> arguments;
        std::apply(
            [&](auto&... each) {
                (TypeOf<std::remove_reference_t<decltype(each)>>().Read(reader, &each), ...);
            },
            arguments);
        auto body = [&] {
            std::apply(
                [&](auto&... each) {
                    T& target = static_cast<T&>(component);
                    if constexpr (TakesConnection)
                        (target.*Function)(other, std::move(each)...);
                    else
                        (target.*Function)(std::move(each)...);
                },
                arguments);
        };
        call.RunBody(
            component, reader, [](void* run) { (*static_cast<decltype(body)*>(run))(); }, &body);
    }

    static Call Describe(const char* name, Call::Kind kind, int options) {
        return {name, kind, options, 0, {&TypeOf<std::decay_t<Arguments>>...}, &Receive};
    }

    // Arguments are converted here, so that wrong ones don't compile.
    template <class Sender>
    static void Send(const Sender& sender, const std::decay_t<Arguments>&... arguments) {
        const void* values[] = {&arguments..., nullptr};
        sender(values);
    }
};

template <auto Function, class T, class... Arguments>
CallFunction<false, Function, T, Arguments...> FunctionOf(void (T::*)(Arguments...));
template <auto Function, class T, class... Arguments>
CallFunction<true, Function, T, Arguments...> FunctionOf(void (T::*)(Connection&, Arguments...));

template <auto Function>
using CallOf = decltype(FunctionOf<Function>(Function));

#define NETWORK_CALL(kind, function, options)                                                                \
    CallTable::Of(type).Add(CallSlot<&Self::function>::call,                                                 \
                            CallOf<&Self::function>::Describe(#function, Call::kind, options))
#define COMMAND(function, ...) NETWORK_CALL(Command, function, (0 __VA_OPT__(| __VA_ARGS__)))
#define RPC(function, ...) NETWORK_CALL(ClientCall, function, (0 __VA_OPT__(| __VA_ARGS__)))
#define TARGET(function, ...) NETWORK_CALL(TargetCall, function, (0 __VA_OPT__(| __VA_ARGS__)))
