// Groups place the active elements right below them, in their order.
#pragma once

#include "engine/ui/layout/LayoutElement.h"
#include "engine/ui/layout/RectTransform.h"

enum class Corner : uint8_t { // where the elements stand when there is room left
    UpperLeft,
    UpperCenter,
    UpperRight,
    MiddleLeft,
    MiddleCenter,
    MiddleRight,
    LowerLeft,
    LowerCenter,
    LowerRight
};
ENUM(Corner);

class LayoutGroup : public Component, public SizedContent {
    COMPONENT(LayoutGroup, Component);

public:
    LayoutField<Vector4> padding; // left, top, right, bottom
    LayoutField<Vector2> spacing;
    LayoutField<Corner> alignment = Corner::UpperLeft;

    bool Places(const RectTransform& element) const;
    virtual void Place(Vector2 size) = 0;

protected:
    void OnEnable() override { LayoutChanged(); }
    void OnDisable() override { LayoutChanged(); }

    std::vector<RectTransform*> Elements() const;
    // Gives an element its place, measured from the group's top left.
    void Put(RectTransform& element, Vector2 groupSize, Vector2 topLeft, Vector2 size) const;
    // The top left of contents of that size.
    Vector2 Align(Vector2 groupSize, Vector2 contents) const;
    Vector2 PaddingSize() const { return {padding->x + padding->z, padding->y + padding->w}; }
};

// One after the other, from left to right or downwards, each as long as it likes. Room that is left goes to
// those that grow; where there is too little, all get shorter that don't keep their width.
class RowLayout : public LayoutGroup {
    COMPONENT(RowLayout, LayoutGroup);

public:
    LayoutField<bool> vertical = false;
    LayoutField<bool> stretches = true; // elements take the row's whole height, or the column's whole width

    Vector2 PreferredSize(float width) const override;
    void Place(Vector2 size) override;

private:
    std::vector<Vector2> Measure(const std::vector<RectTransform*>& elements, float width) const;
};

// Cells of one size, row by row.
class GridLayout : public LayoutGroup {
    COMPONENT(GridLayout, LayoutGroup);

public:
    LayoutField<Vector2> cellSize{{100, 100}};
    LayoutField<int32_t> columns = 0; // 0: as many as fit

    Vector2 PreferredSize(float width) const override;
    void Place(Vector2 size) override;

private:
    int ColumnsIn(float width) const;
};

// Makes its own element as large as the contents like.
class ContentFitter : public Component {
    COMPONENT(ContentFitter, Component);

public:
    LayoutField<bool> fitsWidth = false, fitsHeight = true;

protected:
    void OnEnable() override { LayoutChanged(); }
    void OnDisable() override { LayoutChanged(); }
};
