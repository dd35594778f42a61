// A visible element. It fills its own mesh; its canvas draws all meshes together.
#pragma once

#include "engine/objects/References.h"
#include "engine/render/Material.h"
#include "engine/ui/canvas/UiMesh.h"
#include "engine/ui/layout/RectTransform.h"

class Canvas;

class Graphic : public Component {
    COMPONENT(Graphic, Component);

public:
    Graphic();

    RectTransform& rect;

    Color color;
    bool raycastTarget = true;          // pointers stop here
    std::shared_ptr<Material> material; // its shader is an InterfaceShader; null: the usual one

    // Controls use it to colour the element, on top of its own colour.
    Color Tint() const { return _tint; }
    void SetTint(Color tint) { _tint = tint; }

    // What the element looks like in its own colour, with its pivot at the origin. Called when its size,
    // pivot, colour or Look changes.
    virtual void Fill(UiMesh& mesh) = 0;
    // Has it filled again, after changes that Look doesn't show.
    void MarkDirty() { ++_marks; }

    // As it was last filled.
    const UiMesh& FilledMesh() const { return _mesh; }
    // Whether any of it was visible when its canvas was last drawn.
    bool IsSeen() const;

protected:
    // A number that differs whenever Fill would produce something else.
    virtual uint64_t Look() const { return 0; }

private:
    friend class Canvas;
    void Refill(Vector2 size);

    UiMesh _mesh;
    Color _tint;
    uint32_t _marks = 0;
    uint32_t _version = 0; // counts how often it has been filled
    uint64_t _filledLook = 0;
    Vector2 _filledSize{-1, -1};
    int64_t _seenInFrame = -1;
};

// Combines many values into one number, to see whether any has changed.
class LookHash {
public:
    template <class T>
    LookHash& Add(const T& value) {
        static_assert(std::is_trivially_copyable_v<T>);
        return AddBytes(&value, sizeof value);
    }
    LookHash& Add(const std::string& text) { return AddBytes(text.data(), text.size()); }
    operator uint64_t() const { return _hash; }

private:
    LookHash& AddBytes(const void* bytes, size_t size);
    uint64_t _hash = 0x9E3779B97F4A7C15;
};
