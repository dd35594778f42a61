// Small pictures in one colour, described as shapes and drawn when their sheet is first used. In content:
//
//     {
//       "shapes": {"cap": [{"box": [4, 4, 56, 56], "radius": 13}], "bar": [{"line": [[16, 20], [48, 20]]}]},
//       "sprites": {
//         "kb_w": "W",                          // a text on the first of the shapes
//         "kb_space_icon": {"ink": "bar"},      // on the same shape
//         "kb_ctrl": {"body": "wide", "width": 80, "text": "Ctrl"}
//       }
//     }
//
// Coordinates start at the bottom left; a sprite is 64 high and, unless it has a width, just as wide. There
// are boxes, discs, lines and polygons; a shape with a width of its own is only an outline. The ink is cut
// out of the body, and shapes under "paint" go on top. A sheet {"outlineOf": "Sprites/KeyIcons"} has the same
// sprites with the bodies' borders and painted ink.
#pragma once

#include "engine/text/TextLayout.h"
#include "engine/ui/canvas/Sprite.h"

#include <unordered_map>

class SpriteSheet {
public:
    static constexpr int Height = 64;

    std::shared_ptr<Texture> texture;

    std::shared_ptr<Sprite> Find(const std::string& name) const; // null if there is no such sprite

    // Sheets that texts refer to are in content/Sprites. Null if there is no such sheet.
    static std::shared_ptr<SpriteSheet> Load(const std::string& name);
    static const InlineSprite* FindInline(const SpriteTag& tag);

private:
    friend class SheetPainter;
    struct Entry {
        std::shared_ptr<Sprite> sprite;
        InlineSprite inlined;
    };
    std::unordered_map<std::string, Entry> _sprites;
};
