/*
 * Does the part of synchronised values that doesn't depend on their type. A field registers with
 * its component when constructed, and its place there becomes its bit in the component's mask of
 * changes. An assignment checks the value's size, stores it, then calls Changed, which sets the
 * bit and tells whether RunHook has to follow. SyncType lets the same field be read and written as
 * described data.
 */
#include "engine/net/Sync.h"

#include "engine/data/Wire.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Peer.h"

#include <stdexcept>

SyncField::SyncField(NetworkComponent& component, const Operations& operations, size_t valueOffset, Hook hook,
                     CallHook callHook)
    : _component(component), _operations(operations), _hook(hook), _callHook(callHook),
      _valueOffset(uint16_t(valueOffset)), _index(uint8_t(component._fields.size())) {
    // The mask has 64 bits, so the last index is 63.
    if (_index == 64) throw std::logic_error("a component has more than 64 synchronised fields");
    component._fields.push_back(this);
}

// Writes the value to a writer that is then thrown away, just for the error. It runs before the
// assignment stores anything, so a value that is too long leaves the old one in place.
void SyncField::CheckSize(const void* value) const {
    WireWriter writer;
    FindUnspawned(writer, [&] { _operations.type().Write(writer, value); });
}

bool SyncField::Changed() {
    NetworkIdentity* identity = _component._identity;
    if (identity && identity->_tracked) {
        _component._changedFields |= 1ull << _index;
        identity->NoteChange();
    }
    // A hook can set its own field again: the new value is still marked for the clients, but the
    // hook isn't run a second time.
    return _callHook && !_inHook && NetworkServer::IsActive();
}

void SyncField::RunHook(const void* old, const void* now) {
    _inHook = true;
    Peer::Current().Run("change hook", &_component, [&] { _callHook(_component, _hook, old, now); });
    _inHook = false;
}

// A synchronised value's type, as a described field: that of the value inside.
namespace {
class SyncType : public Type {
public:
    SyncType(const Type& value, size_t size, size_t offset)
        : Type(value.name, size), _value(value), _offset(offset) {}

    // Goes straight to the value, past Sync's assignment, so it marks no change and runs no hook.
    // The same holds for Read and ReadJson.
    void Copy(void* to, const void* from) const override { _value.Copy(In(to), In(from)); }
    bool Equal(const void* a, const void* b) const override { return _value.Equal(In(a), In(b)); }
    void Write(WireWriter& writer, const void* value) const override { _value.Write(writer, In(value)); }
    void Read(WireReader& reader, void* value) const override { _value.Read(reader, In(value)); }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        _value.WriteJson(writer, In(value));
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext& context) const override {
        _value.ReadJson(json, In(value), context);
    }
    bool IsUnset(const void* value) const override { return _value.IsUnset(In(value)); }
    bool HoldsReferences() const override { return _value.HoldsReferences(); }
    void VisitReferences(void* value, const ReferenceVisitor& visit) const override {
        _value.VisitReferences(In(value), visit);
    }

private:
    void* In(void* sync) const { return static_cast<char*>(sync) + _offset; }
    const void* In(const void* sync) const { return static_cast<const char*>(sync) + _offset; }

    const Type& _value;
    size_t _offset;
};
}

// Never deleted: DescribeType keeps one for each T until the program ends.
const Type& MakeSyncType(const Type& value, size_t size, size_t valueOffset) {
    return *new SyncType(value, size, valueOffset);
}
