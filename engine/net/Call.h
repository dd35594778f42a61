// Component classes' network calls: plain member functions, listed once in the class's description.
//
//     COMPONENT_CLASS(Door) {
//         COMMAND(CmdToggle, AnyClient);
//         RPC(RpcCreak, ExcludeOwner | Unreliable);
//         TARGET(TargetHint);
//     }
//
// On the wire, a call is its place in the class's list, which starts with the base class's calls, followed by
// its arguments.
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/Class.h"

#include <span>
#include <type_traits>
#include <utility>

class Connection;
class NetworkComponent;
class WireReader;
class WireWriter;

// A received call on its way to its function.
struct ArrivingCall {
    Connection& from;
    WireReader& reader;
    bool isRead = false;

    void FinishReading(); // throws WireError if bytes are left
};

struct Call {
    enum Kind : uint8_t { Command, ClientCall, TargetCall };
    enum Option : uint8_t { AnyClient = 1, ExcludeOwner = 2, Unreliable = 4 };

    const char* name;
    Kind kind;
    int options;
    std::span<const Type& (*const)()> arguments;
    void (*function)(NetworkComponent& component, ArrivingCall& arriving); // reads the arguments first
    uint8_t index = 0;                                                     // in the class's table

    void Write(WireWriter& writer, const NetworkComponent& component, const void* const* values) const;
    // Runs the function as game code. Throws WireError if the arguments can't be read.
    void Run(NetworkComponent& component, Connection& from, WireReader& reader) const;
};

// To that client, or without one to everybody that the call's table specifies.
void SendCall(NetworkComponent& component, const Call* call, Connection* target,
              const void* const* arguments);

template <class T>
T ReadArgument(WireReader& reader) {
    T value = T();
    TypeOf<T>().Read(reader, &value);
    return value;
}

// A class's calls, starting with its base class's.
class CallTable {
public:
    std::vector<const Call*> calls;

    static CallTable& Of(Class& type);
    static const CallTable* Find(const Class& type);
    void Add(const Call*& slot, Call call);

    // Every function that is sent anywhere must be in its class's table. If one is missing, the program ends
    // at startup.
    static bool Expect(const Call* const& slot, const char* function);
};

// What the templates know about a function. A first parameter of type Connection& isn't an argument: it is
// the client that a target call goes to, the server on that client, or a command's sender.
template <auto Function>
struct CallSlot {
    static inline const Call* call = nullptr;
    static const char* Name() { return __PRETTY_FUNCTION__; }
    static inline const bool expected = CallTable::Expect(call, Name());
};

template <bool TakesConnection, auto Function, class T, class... Arguments>
struct CallFunction {
    static constexpr bool takesConnection = TakesConnection;
    static constexpr const Type& (*types[sizeof...(Arguments) + 1])() = {&TypeOf<std::decay_t<Arguments>>...};

    static Call Describe(const char* name, Call::Kind kind, int options) {
        return {name,
                kind,
                options,
                {types, sizeof...(Arguments)},
                [](NetworkComponent& component, ArrivingCall& arriving) {
                    // Braces, so that the arguments are read in order.
                    Execute{component, arriving, ReadArgument<std::decay_t<Arguments>>(arriving.reader)...};
                }};
    }

    // Converts arguments here, so that wrong ones don't compile.
    static void Send(NetworkComponent& component, Connection* target,
                     const std::decay_t<Arguments>&... arguments) {
        const void* values[] = {&arguments..., nullptr};
        SendCall(component, CallSlot<Function>::call, target, values);
    }

private:
    struct Execute {
        Execute(NetworkComponent& component, ArrivingCall& arriving, std::decay_t<Arguments>&&... arguments) {
            arriving.FinishReading();
            if constexpr (TakesConnection)
                (static_cast<T&>(component).*Function)(arriving.from, std::move(arguments)...);
            else
                (static_cast<T&>(component).*Function)(std::move(arguments)...);
        }
    };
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
