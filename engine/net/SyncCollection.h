// What synchronised lists, sets and maps have in common: the server changes them and every client reads them.
// Changes are sent one by one, in order, and never merged. Listeners are told about each one, on the host at
// once. They aren't told about the contents that a client first gets with the object.
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/Event.h"

#include <functional>
#include <vector>

class NetworkComponent;
class WireReader;
class WireWriter;

enum class SyncChange : uint8_t { Add, Insert, Set, Remove, Clear };

class SyncCollection {
public:
    SyncCollection(const SyncCollection&) = delete;
    SyncCollection& operator=(const SyncCollection&) = delete;

    virtual size_t Size() const = 0;

    // Removes the owner's listeners.
    void StopListening(const Component* owner) { _listeners.Remove(owner); }

protected:
    struct Notice {
        SyncChange change;
        int index; // -1 if the change has none
        const void *key, *old, *now;
    };

    explicit SyncCollection(NetworkComponent& component);
    virtual ~SyncCollection();

    // Notes a change for the clients, before it is made. Throws if only the server can change it.
    void Log(SyncChange change, const std::function<void(WireWriter&)>& writeDetails);

    // More than any world has: code that goes through them all can do so in every frame.
    static constexpr size_t MostItems = 1 << 16;
    void CheckSize() const; // throws WireError above that

    static size_t ReadIndex(WireReader& reader, size_t size); // throws WireError unless it is below `size`
    static void WriteIndex(WireWriter& writer, size_t index);

    Event<const Notice&> _listeners;

private:
    friend class NetworkIdentity;

    void WriteNames(WireWriter& writer, const std::function<void()>& write);
    void WriteContents(WireWriter& writer);

    virtual void WriteAll(WireWriter& writer) const = 0;
    virtual void ReadAll(WireReader& reader) = 0;
    virtual void ReadChange(SyncChange change, WireReader& reader) = 0;
    virtual void SendAgain() {} // each value as a change; clients skip those that they have

    void WriteChanges(WireWriter& writer);
    void ReadChanges(WireReader& reader);
    void ForgetChanges();

    NetworkComponent& _component;
    uint8_t _index; // among the component's collections
    bool _reading = false;
    uint32_t _changes = 0;     // waiting to be sent,
    std::vector<uint8_t> _log; // and what they are
};
