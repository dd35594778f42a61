#include "engine/ui/layout/LayoutGroup.h"

#include "engine/objects/GameObject.h"

#include <algorithm>

DESCRIBE_ENUM(Corner, UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft,
              LowerCenter, LowerRight)

COMPONENT_CLASS(LayoutElement) {
    FIELDS(ignoreLayout, preferredWidth, preferredHeight, grow, keepsWidth);
    type.Requires<RectTransform>();
}
COMPONENT_CLASS(LayoutGroup) {
    FIELDS(padding, spacing, alignment);
    type.Requires<RectTransform>();
}
COMPONENT_CLASS(RowLayout) { FIELDS(vertical, stretches); }
COMPONENT_CLASS(GridLayout) { FIELDS(cellSize, columns); }
COMPONENT_CLASS(ContentFitter) {
    FIELDS(fitsWidth, fitsHeight);
    type.Requires<RectTransform>();
}

bool LayoutGroup::Places(const RectTransform& element) const {
    if (!element.gameObject.IsActiveSelf()) return false;
    auto* own = element.gameObject.Get<LayoutElement>();
    return !own || !own->IsEnabled() || !own->ignoreLayout;
}

std::vector<RectTransform*> LayoutGroup::Elements() const {
    std::vector<RectTransform*> elements;
    for (Transform* child : transform.Children())
        if (auto* element = child->gameObject.Get<RectTransform>(); element && Places(*element))
            elements.push_back(element);
    return elements;
}

void LayoutGroup::Put(RectTransform& element, Vector2 groupSize, Vector2 topLeft, Vector2 size) const {
    Vector2 groupPivot = gameObject.Get<RectTransform>()->pivot;
    Vector2 min(topLeft.x - groupPivot.x * groupSize.x,
                (1 - groupPivot.y) * groupSize.y - topLeft.y - size.y);
    element._reference =
        (*element.anchorMin + (*element.anchorMax - *element.anchorMin) * *element.pivot - groupPivot) *
        groupSize;
    Vector2 place = min + *element.pivot * size;
    bool isSame = element._isGrouped && element._groupPlace == place && element._parent == &transform;
    if (isSame) {
        element._size = size;
        return;
    }
    element._isGrouped = true, element._groupPlace = place;
    element.Put(place, size);
}

Vector2 LayoutGroup::Align(Vector2 groupSize, Vector2 contents) const {
    Vector2 room = groupSize - PaddingSize() - contents;
    int corner = int(*alignment);
    return {padding->x + room.x * float(corner % 3) / 2, padding->y + room.y * float(corner / 3) / 2};
}

// Rows and columns

// The elements' preferred sizes. `width` is that of the whole group, without its padding.
std::vector<Vector2> RowLayout::Measure(const std::vector<RectTransform*>& elements, float width) const {
    std::vector<Vector2> sizes;
    sizes.reserve(elements.size());
    for (RectTransform* element : elements)
        sizes.push_back(::PreferredSize(*element, vertical ? width : 1e9f));
    if (vertical || elements.empty()) return sizes;

    // A row distributes its width, and heights follow from that.
    float used = spacing->x * float(elements.size() - 1), wanted = 0, pliable = 0, shares = 0;
    for (size_t i = 0; i < elements.size(); ++i) {
        auto* own = elements[i]->gameObject.Get<LayoutElement>();
        wanted += sizes[i].x;
        if (!own || !own->keepsWidth) pliable += sizes[i].x;
        if (own) shares += own->grow;
    }
    float room = width < 1e8f ? width - used - wanted : 0;
    for (size_t i = 0; i < elements.size(); ++i) {
        auto* own = elements[i]->gameObject.Get<LayoutElement>();
        float before = sizes[i].x;
        if (room < 0 && pliable > 0 && !(own && own->keepsWidth))
            sizes[i].x *= Max(pliable + room, 0) / pliable;
        if (room > 0 && own && own->grow > 0) sizes[i].x += room * own->grow / shares;
        if (sizes[i].x != before) sizes[i].y = ::PreferredSize(*elements[i], sizes[i].x).y;
    }
    return sizes;
}

Vector2 RowLayout::PreferredSize(float width) const {
    Vector2 all;
    int count = 0;
    for (Vector2 size : Measure(Elements(), width - PaddingSize().x)) {
        float gap = count++ ? (vertical ? spacing->y : spacing->x) : 0;
        all = vertical ? Vector2(Max(all.x, size.x), all.y + gap + size.y)
                       : Vector2(all.x + gap + size.x, Max(all.y, size.y));
    }
    return all + PaddingSize();
}

void RowLayout::Place(Vector2 groupSize) {
    std::vector<RectTransform*> elements = Elements();
    Vector2 inner = groupSize - PaddingSize();
    std::vector<Vector2> sizes = Measure(elements, inner.x);
    bool down = vertical;
    float gap = down ? spacing->y : spacing->x, total = gap * Max(float(elements.size()) - 1, 0), shares = 0;
    for (size_t i = 0; i < elements.size(); ++i) {
        total += down ? sizes[i].y : sizes[i].x;
        if (auto* own = elements[i]->gameObject.Get<LayoutElement>()) shares += own->grow;
    }
    float room = down && shares > 0 ? Max(inner.y - total, 0) : 0;

    Vector2 start = Align(groupSize, down ? Vector2(0, total + room) : Vector2(total, 0));
    float along = down ? start.y : start.x;
    for (size_t i = 0; i < elements.size(); ++i) {
        Vector2 size = sizes[i];
        auto* own = elements[i]->gameObject.Get<LayoutElement>();
        if (room > 0 && own) size.y += room * own->grow / shares;
        if (stretches) (down ? size.x : size.y) = down ? inner.x : inner.y;
        Vector2 across = Align(groupSize, size);
        Put(*elements[i], groupSize, down ? Vector2(across.x, along) : Vector2(along, across.y), size);
        along += (down ? size.y : size.x) + gap;
    }
}

// Grids

int GridLayout::ColumnsIn(float width) const {
    if (columns > 0) return columns;
    if (width > 1e8f) return int(std::max<size_t>(Elements().size(), 1));
    return std::max(1,
                    FloorToInt((width - PaddingSize().x + spacing->x + 0.01f) / (cellSize->x + spacing->x)));
}

Vector2 GridLayout::PreferredSize(float width) const {
    int count = int(Elements().size()), across = std::min(ColumnsIn(width), std::max(count, 1));
    int rows = (count + across - 1) / across;
    return Vector2(float(across), float(rows)) * (*cellSize + *spacing) -
           (count ? *spacing : Vector2(spacing->x, 0)) + PaddingSize();
}

void GridLayout::Place(Vector2 groupSize) {
    std::vector<RectTransform*> elements = Elements();
    int across = ColumnsIn(groupSize.x);
    Vector2 start = Align(groupSize, PreferredSize(groupSize.x) - PaddingSize());
    for (size_t i = 0; i < elements.size(); ++i) {
        Vector2 cell(float(int(i) % across), float(int(i) / across));
        Put(*elements[i], groupSize, start + cell * (*cellSize + *spacing), cellSize);
    }
}
