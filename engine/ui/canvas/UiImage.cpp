/*
 * Fills the meshes of images with a plain box, or with a sprite that is stretched, cut into nine
 * pieces or tiled. Whatever Fill has built then goes through CutOff, which trims it to the share
 * that `fillAmount` asks for by cutting triangles along lines. Look has to cover each field that
 * this depends on, or a change leaves the old mesh in place.
 */
#include "engine/ui/canvas/UiImage.h"

#include "engine/render/Texture.h"

#include <algorithm>

DESCRIBE_ENUM(UiImage::Draw, Stretched, Sliced, Tiled)
DESCRIBE_ENUM(UiImage::FillKind, Whole, Horizontal, Vertical, Radial)

COMPONENT_CLASS(UiImage) {
    FIELDS(sprite, draw, keepsAspect, tileScale, cornerRadius, borderWidth, borderColor, fill, fillAmount,
           fillOrigin, fillsClockwise);
}
COMPONENT_CLASS(RawImage) { FIELDS(texture); }

// Colour, size and pivot are missing because Refill compares them itself. The sprite counts by its
// address, so changing the contents of the same sprite needs MarkDirty.
uint64_t UiImage::Look() const {
    return LookHash()
        .Add(sprite.get())
        .Add(draw)
        .Add(keepsAspect)
        .Add(tileScale)
        .Add(cornerRadius)
        .Add(borderWidth)
        .Add(borderColor)
        .Add(fill)
        .Add(fillAmount)
        .Add(fillOrigin)
        .Add(fillsClockwise);
}

void UiImage::Fill(UiMesh& mesh) {
    Rect r = rect.GetRect();
    if (!sprite) {
        mesh.Use(nullptr);
        mesh.AddBox(r, {color, cornerRadius, borderWidth, borderColor});
        return CutOff(mesh, r);
    }

    mesh.Use(sprite->texture);
    Vector2 size = sprite->size * Max(tileScale, 0.01f), uvSize = sprite->uvMax - sprite->uvMin;
    if (keepsAspect && size.x > 0 && size.y > 0) {
        // The smaller factor fits both ways: a sprite of 64 by 64 in 200 by 100 gets 1.5625 and
        // becomes 100 by 100, centred. `r` is replaced, so CutOff measures its share from the
        // picture and not from the element.
        float scale = Min(r.width / size.x, r.height / size.y);
        Vector2 inner = size * scale, corner = r.Center() - inner * 0.5f;
        r = {corner.x, corner.y, inner.x, inner.y};
    }
    if (draw == Stretched || size.x <= 0 || size.y <= 0) {
        mesh.AddPicture(r, sprite->uvMin, sprite->uvMax, color);
    } else if (draw == Sliced) {
        // Nine pieces between four lines in each direction.
        Vector4 b = sprite->border * Max(tileScale, 0.01f);
        // Borders that don't fit shrink together: 20 + 20 in a width of 30 gives 0.75, so each
        // takes 15 and the middle piece has no width. Their texture coordinates keep the full
        // share.
        float tooWide = Min(r.width / Max(b.x + b.z, 0.01f), 1),
              tooHigh = Min(r.height / Max(b.y + b.w, 0.01f), 1);
        float x[] = {r.x, r.x + b.x * tooWide, r.x + r.width - b.z * tooWide, r.x + r.width},
              y[] = {r.y, r.y + b.y * tooHigh, r.y + r.height - b.w * tooHigh, r.y + r.height};
        float u[] = {0, b.x / size.x, 1 - b.z / size.x, 1}, v[] = {0, b.y / size.y, 1 - b.w / size.y, 1};
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                mesh.AddPicture({x[column], y[row], x[column + 1] - x[column], y[row + 1] - y[row]},
                                sprite->uvMin + uvSize * Vector2(u[column], v[row]),
                                sprite->uvMin + uvSize * Vector2(u[column + 1], v[row + 1]), color);
    } else {
        // From the bottom left; more than a few thousand tiles would be a mistake.
        int columns = std::min(CeilToInt(r.width / size.x), 64),
            rows = std::min(CeilToInt(r.height / size.y), 64);
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column) {
                Vector2 corner(r.x + float(column) * size.x, r.y + float(row) * size.y);
                // The last tile of a row or column is cut, along with its texture. A width of 100
                // with tiles of 40 needs three, the third 20 wide and showing half the sprite.
                Vector2 part(Min(size.x, r.x + r.width - corner.x), Min(size.y, r.y + r.height - corner.y));
                Vector2 share(part.x / size.x, part.y / size.y);
                mesh.AddPicture({corner.x, corner.y, part.x, part.y}, sprite->uvMin,
                                sprite->uvMin + uvSize * share, color);
            }
    }
    CutOff(mesh, r);
}

namespace {

// Everything except position and texture coordinates comes from `a` unchanged.
UiVertex Between(const UiVertex& a, const UiVertex& b, float t) {
    UiVertex middle = a;
    middle.position = Lerp(a.position, b.position, t);
    middle.uv = Lerp(a.uv, b.uv, t);
    return middle;
}

// Keeps the part on the side of a line through `origin` that `normal` points to.
void Cut(UiMesh& mesh, Vector2 origin, Vector2 normal) {
    std::vector<uint32_t> triangles;
    for (size_t t = 0; t < mesh.triangles.size(); t += 3) {
        std::vector<uint32_t> kept;
        // Goes round the triangle's edges, keeping corners on the right side and adding a point
        // where an edge crosses the line. Heights of 3 and -1 cross at 3 / 4 of the way. This
        // leaves no corners, three or four, which the loop below joins as a fan.
        for (size_t i = 0; i < 3; ++i) {
            uint32_t a = mesh.triangles[t + i], b = mesh.triangles[t + (i + 1) % 3];
            float heightA = Dot(mesh.vertices[a].position - origin, normal),
                  heightB = Dot(mesh.vertices[b].position - origin, normal);
            if (heightA >= 0) kept.push_back(a);
            if ((heightA >= 0) == (heightB >= 0)) continue;
            kept.push_back(uint32_t(mesh.vertices.size()));
            // Made before the insertion, which can move the vertices that Between refers to.
            UiVertex crossing = Between(mesh.vertices[a], mesh.vertices[b], heightA / (heightA - heightB));
            mesh.vertices.push_back(crossing);
        }
        for (size_t i = 2; i < kept.size(); ++i)
            triangles.insert(triangles.end(), {kept[0], kept[i - 1], kept[i]});
    }
    mesh.triangles = std::move(triangles);
}
}

void UiImage::CutOff(UiMesh& mesh, Rect r) const {
    float amount = Clamp01(fillAmount);
    if (fill == Whole || amount >= 1) return;
    if (amount <= 0) return mesh.Clear();
    // Odd origins start from the right or the top.
    bool fromEnd = fillOrigin % 2 != 0;
    if (fill == Horizontal) {
        float x = r.x + r.width * (fromEnd ? 1 - amount : amount);
        return Cut(mesh, {x, 0}, {fromEnd ? 1.0f : -1.0f, 0});
    }
    if (fill == Vertical) {
        float y = r.y + r.height * (fromEnd ? 1 - amount : amount);
        return Cut(mesh, {0, y}, {0, fromEnd ? 1.0f : -1.0f});
    }

    // A sector is the intersection of two half planes or, beyond half a turn, their union.
    auto direction = [&](float turn) { // clockwise from the bottom
        // Turn 0 with origin 0 points down and a quarter turn points left; each step of
        // `fillOrigin` adds a quarter.
        float angle = (turn + float(fillOrigin) / 4) * 2 * Pi;
        return Vector2(-Sin(angle), -Cos(angle));
    };
    float begin = fillsClockwise ? 0 : -amount, end = begin + amount;
    auto after = [](Vector2 d) { return Vector2(d.y, -d.x); }; // the side that comes next, clockwise
    // Copied before the first cut, since beyond half a turn the other half is needed as well. At
    // 0.75, `mesh` keeps the first half turn and `second` the quarter after it. They don't
    // overlap, so transparent colours aren't drawn twice.
    UiMesh second = mesh;
    Cut(mesh, r.Center(), after(direction(begin)));
    if (amount <= 0.5f) return Cut(mesh, r.Center(), -after(direction(end)));
    Cut(second, r.Center(), -after(direction(begin)));
    Cut(second, r.Center(), -after(direction(end)));
    auto first = uint32_t(mesh.vertices.size());
    mesh.vertices.insert(mesh.vertices.end(), second.vertices.begin(), second.vertices.end());
    // The appended vertices start at `first`, so their indices move by as much.
    for (uint32_t index : second.triangles) mesh.triangles.push_back(first + index);
}

uint64_t RawImage::Look() const { return LookHash().Add(texture.get()).Add(uv); }

void RawImage::Fill(UiMesh& mesh) {
    mesh.Use(texture);
    // `uv` is a corner and a size, while AddPicture takes two opposite corners.
    mesh.AddPicture(rect.GetRect(), {uv.x, uv.y}, {uv.x + uv.width, uv.y + uv.height}, color);
}
