// What a graphic looks like: flat vertices and triangles in its own units, from back to front.
#pragma once

#include "engine/math/Shapes.h"

#include <cstdint>
#include <memory>
#include <vector>

class Texture;

struct UiVertex {
    enum Kind : uint8_t {
        Shape,   // a box with round corners; uv is relative to its centre
        Picture, // the texture's colours
        Letter   // the texture holds distances to an outline
    };
    Vector2 position;
    Color color;
    Vector2 uv;
    Kind kind = Picture;
    Vector4 box;  // for a shape: half its size, its corners' radius, its border's width
    Color border; // the border's colour
};

struct BoxLook {
    Color color;
    float radius = 0;
    float borderWidth = 0;
    Color borderColor;
};

class UiMesh {
public:
    std::vector<UiVertex> vertices;
    std::vector<uint32_t> triangles;

    // Triangles from here on use this texture. Shapes need none.
    struct Part {
        std::shared_ptr<Texture> texture;
        uint32_t firstIndex;
    };
    std::vector<Part> parts;

    void Clear() { vertices.clear(), triangles.clear(), parts.clear(); }
    void Use(const std::shared_ptr<Texture>& texture);
    void AddBox(Rect rect, const BoxLook& look);
    void AddLine(const std::vector<Vector2>& points, float width, Color color);
    void AddPicture(Rect rect, Vector2 uvMin, Vector2 uvMax, Color color);
    // Corners from the bottom left, clockwise.
    void AddQuad(const Vector2 corners[4], const Vector2 uv[4], Color color,
                 UiVertex::Kind kind = UiVertex::Picture);
};
