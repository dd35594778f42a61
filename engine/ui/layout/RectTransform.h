// The rectangle of a user interface element, positioned relative to its parent's.
//
// The anchors are two points of the parent's rectangle, as shares from its bottom left. The element is as
// large as the distance between them plus `size`. Its pivot, a point in its own rectangle, is `position` away
// from the corresponding point between the anchors. By default all of these are centres: the position is then
// relative to the parent's centre, y up.
//
// Layout groups place their child elements, whatever these values are; code can move one away, for example to
// shake it, until its group has another place for it. An element without a parent element is where its
// transform is. Reading a rectangle brings the layout up to date first.
#pragma once

#include "engine/math/Shapes.h"
#include "engine/objects/Component.h"
#include "engine/ui/layout/LayoutField.h"

#include <optional>

class Canvas;
class LayoutGroup;

class RectTransform : public Component {
    COMPONENT(RectTransform, Component);

public:
    LayoutField<Vector2> anchorMin{{0.5f, 0.5f}}, anchorMax{{0.5f, 0.5f}}, pivot{{0.5f, 0.5f}};
    LayoutField<Vector2> size{{100, 100}};

    Vector2 AnchoredPosition() const;
    void SetAnchoredPosition(Vector2 position);
    void SetSize(Vector2 whole); // of the whole rectangle, whatever the anchors are

    Rect GetRect() const; // relative to the pivot
    Vector2 Size() const { return GetRect().Size(); }
    void WorldCorners(Vector3 corners[4]) const; // bottom left, top left, top right, bottom right

    // Between pixels of the picture and points, through the canvas's camera. A pixel that doesn't show the
    // element's plane has no point on it.
    std::optional<Vector2> FromScreen(Vector2 pixel) const; // relative to the pivot
    Vector2 ToScreen(Vector3 worldPoint) const;

    RectTransform* Parent() const;
    Canvas* GetCanvas() const;  // the nearest one, on this object or a parent
    Canvas* RootCanvas() const; // the outermost one

protected:
    void OnEnable() override { LayoutChanged(); }
    void OnDisable() override { LayoutChanged(); }
    void OnDestroying() override { LayoutChanged(); }

private:
    friend class Canvas;
    friend class LayoutGroup;
    friend Vector2 PreferredSize(const RectTransform& element, float width);

    void BringUpToDate() const;
    void LayOutTree();
    void LayOutChildren();
    void PlaceByAnchors(Vector2 parentSize, Vector2 parentPivot);
    void AdoptMove(Vector2 reference);
    void Put(Vector2 place, Vector2 size);

    Vector2 _position;

    // As the last layout left it.
    Vector2 _size{100, 100};
    Vector2 _place;     // of the pivot, relative to the parent
    Vector2 _reference; // the point between the anchors, likewise
    const Transform* _parent = nullptr;
    bool _isPlaced = false;
    bool _isGrouped = false; // a group has placed it,
    Vector2 _groupPlace;     // here

    // What a layout depends on; a tree's first element remembers it.
    struct State {
        uint64_t changes = 0;
        uint32_t treeChanges = 0;
        Vector2 screen;
        bool operator==(const State&) const = default;
    };
    static State Now();
    State _laidOut;

    // What the element last preferred: all groups around it ask, one after the other.
    struct Preferred {
        State state;
        float width = 0;
        Vector2 size;
    };
    mutable Preferred _preferred;
};

// The size that an element prefers for a given width.
Vector2 PreferredSize(const RectTransform& element, float width = 1e9f);
