// References to objects and assets as described fields.
//
// Content files refer to an object in the same file by its id, "#door", and to anything else by its path in
// the content folder, "Prefabs/Door". A reference to a component finds it on that object. An asset can also
// be described inline: "mesh": {"box": [1, 2, 1]}.
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/Object.h"

#include <memory>

class GameObject;

// Fills in references once everything that a content file refers to exists.
class ReferenceResolver {
public:
    using Set = bool (*)(void* reference, Object* object); // false if the object has a different type
    virtual void Resolve(const Json& name, void* reference, Set set, const char* typeName) = 0;

protected:
    ~ReferenceResolver() = default;
};

struct ReferenceOperations {
    Object* (*get)(const void*);
    ReferenceResolver::Set set;
    bool toComponent;
};
const Type& MakeReferenceType(const char* name, size_t size, ReferenceOperations operations);

template <class T>
const Type& DescribeType(const Ref<T>*) {
    static const Type& type = MakeReferenceType("reference", sizeof(Ref<T>),
                                                {[](const void* ref) -> Object* {
                                                     T* target = static_cast<const Ref<T>*>(ref)->Get();
                                                     if constexpr (std::is_base_of_v<Object, T>)
                                                         return const_cast<std::remove_const_t<T>*>(target);
                                                     else
                                                         return dynamic_cast<Object*>(target);
                                                 },
                                                 [](void* ref, Object* object) {
                                                     T* target = dynamic_cast<T*>(object);
                                                     *static_cast<Ref<T>*>(ref) = target;
                                                     return target || !object;
                                                 },
                                                 !std::is_same_v<T, GameObject>});
    return type;
}

// Assets: immutable data that is loaded once and held by std::shared_ptr. A type specifies how it is made
// from its path or an inline description, with a function found by argument:
//     std::shared_ptr<Mesh> LoadAsset(const Json& source, const Mesh*);
// Described records need none: they load from their own JSON file.
std::shared_ptr<void> LoadRecord(const Json& source, const Type& type, std::shared_ptr<void> (*make)());

// If the file doesn't set a field `name`, that field gets the file's name.
template <class T>
requires requires { TypeOf<T>(); }
std::shared_ptr<T> LoadAsset(const Json& source, const T*) {
    return std::static_pointer_cast<T>(
        LoadRecord(source, TypeOf<T>(), []() -> std::shared_ptr<void> { return std::make_shared<T>(); }));
}

struct AssetOperations {
    void (*load)(const Json& source, void* pointer);
    const void* (*get)(const void* pointer);
    void (*copy)(void* to, const void* from);
};
const Type& MakeAssetType(size_t size, AssetOperations operations);

template <class T>
const Type& DescribeType(const std::shared_ptr<T>*) {
    using Pointer = std::shared_ptr<T>;
    static const Type& type = MakeAssetType(
        sizeof(Pointer),
        {[](const Json& source, void* pointer) {
             *static_cast<Pointer*>(pointer) =
                 LoadAsset(source, static_cast<const std::remove_const_t<T>*>(nullptr));
         },
         [](const void* pointer) -> const void* { return static_cast<const Pointer*>(pointer)->get(); },
         [](void* to, const void* from) {
             *static_cast<Pointer*>(to) = *static_cast<const Pointer*>(from);
         }});
    return type;
}
