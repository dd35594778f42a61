#include "engine/objects/References.h"

#include "engine/data/Json.h"
#include "engine/data/Wire.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"

namespace {

class ReferenceType : public Type {
public:
    ReferenceType(const char* name, size_t size, ReferenceOperations operations)
        : Type(name, size), _reference(operations) {}

    void Copy(void* to, const void* from) const override { _reference.set(to, _reference.get(from)); }
    bool Equal(const void* a, const void* b) const override { return _reference.get(a) == _reference.get(b); }
    void Write(WireWriter& writer, const void* value) const override {
        if (!writer.references) throw WireError("references to objects can only be sent in a session");
        writer.references->WriteObject(writer, _reference.get(value), _reference.toComponent);
    }
    void Read(WireReader& reader, void* value) const override {
        if (!reader.references) throw WireError("references to objects can only be sent in a session");
        Object* object = reader.references->ReadObject(reader, _reference.toComponent);
        if (!_reference.set(value, object)) _reference.set(value, nullptr); // a different type than announced
    }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        Object* object = _reference.get(value);
        auto* component = dynamic_cast<Component*>(object);
        const GameObject* named = component ? &component->gameObject : static_cast<GameObject*>(object);
        writer.Text(named ? named->name : "");
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext& context) const override {
        if (!context.references) json.Fail("objects can only be named in content files");
        context.references->Resolve(json, value, _reference.set, name.c_str());
    }

    bool HoldsReferences() const override { return true; }
    void VisitReferences(void* value, const ReferenceVisitor& visit) const override {
        Object* object = _reference.get(value);
        if (!object) return;
        visit(object);
        _reference.set(value, object);
    }

private:
    ReferenceOperations _reference;
};

class AssetType : public Type {
public:
    AssetType(size_t size, AssetOperations operations) : Type("asset", size), _asset(operations) {}

    void Copy(void* to, const void* from) const override { _asset.copy(to, from); }
    bool Equal(const void* a, const void* b) const override { return _asset.get(a) == _asset.get(b); }
    void Write(WireWriter&, const void*) const override { throw WireError("assets can't be sent"); }
    void Read(WireReader&, void*) const override { throw WireError("assets can't be sent"); }
    void WriteJson(JsonWriter& writer, const void* value) const override {
        writer.Text(Assets::PathOf(_asset.get(value)));
    }
    void ReadJson(const Json& json, void* value, const JsonReadContext&) const override {
        _asset.load(json, value);
        if (!_asset.get(value) && json.IsText() && !json.AsText().empty())
            json.Fail("there is no asset '" + json.AsText() + "'");
    }

private:
    AssetOperations _asset;
};
}

const Type& MakeReferenceType(const char* name, size_t size, ReferenceOperations operations) {
    return *new ReferenceType(name, size, operations);
}

const Type& MakeAssetType(size_t size, AssetOperations operations) {
    return *new AssetType(size, operations);
}
