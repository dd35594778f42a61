// Groups place their active child elements, in order.
#pragma once

#include "engine/ui/layout/LayoutElement.h"
#include "engine/ui/layout/RectTransform.h"

enum class Corner : uint8_t { // where the elements go if there is space left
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
    // Places an element, measured from the group's top left.
    void Put(RectTransform& element, Vector2 groupSize, Vector2 topLeft, Vector2 size) const;
    // The top left corner for contents of that size.
    Vector2 Align(Vector2 groupSize, Vector2 contents) const;
    Vector2 PaddingSize() const { return {padding->x + padding->z, padding->y + padding->w}; }
};

// One after the other, from left to right or downwards, each at its preferred length. Any space left goes to
// elements that grow; if there is too little, all those shrink that don't keep their width.
class RowLayout : public LayoutGroup {
    COMPONENT(RowLayout, LayoutGroup);

public:
    LayoutField<bool> vertical = false;
    LayoutField<bool> stretches = true; // elements fill the row's whole height, or the column's whole width

    Vector2 PreferredSize(float width) const override;
    void Place(Vector2 size) override;

private:
    std::vector<Vector2> Measure(const std::vector<RectTransform*>& elements, float width) const;
};

// Cells of equal size, row by row.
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

// Makes its own element as large as its contents prefer.
class ContentFitter : public Component {
    COMPONENT(ContentFitter, Component);

public:
    LayoutField<bool> fitsWidth = false, fitsHeight = true;

protected:
    void OnEnable() override { LayoutChanged(); }
    void OnDisable() override { LayoutChanged(); }
};
