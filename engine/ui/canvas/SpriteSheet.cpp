// Every shape is a function that returns how far outside it a point is. That distance determines how much of
// a pixel is covered, so edges are smooth.
#include "engine/ui/canvas/SpriteSheet.h"

#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"
#include "engine/render/Texture.h"

#include <algorithm>
#include <mutex>

namespace {

// A value that is left out reads as null and gets the default.
float Number(const Json& json, float otherwise) { return json.IsNull() ? otherwise : float(json.AsReal()); }

Vector2 Point(const Json& json) {
    const auto& numbers = json.Elements();
    if (numbers.size() != 2) json.Fail("a point has two numbers");
    return {float(numbers[0].AsReal()), float(numbers[1].AsReal())};
}

// DistanceToLine needs two ends, so shorter lists are refused here, for lines and polygons alike.
std::vector<Vector2> Points(const Json& json) {
    std::vector<Vector2> points;
    for (const Json& point : json.Elements()) points.push_back(Point(point));
    if (points.size() < 2) json.Fail("a line has at least two points");
    return points;
}

// The share `t` is clamped so that the nearest point stays between the ends. From (5, 3) to the
// line (0, 0)-(4, 0) it would be 1.25, becomes 1, and the distance is that to (4, 0), about 3.16.
// If both ends are the same point, 0 avoids dividing by zero.
float DistanceToLine(Vector2 p, Vector2 a, Vector2 b) {
    Vector2 along = b - a;
    float t = along.SqrLength() > 0 ? Clamp01(Dot(p - a, along) / along.SqrLength()) : 0;
    return Distance(p, a + along * t);
}

// Counts the edges that a ray from the point to the right crosses; an odd number means inside. `j`
// follows one corner behind `i` and starts at the last, which closes the outline. Level edges fail
// the first condition, so the division never has a zero below it.
bool IsInside(Vector2 p, const std::vector<Vector2>& corners) {
    bool inside = false;
    for (size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++) {
        Vector2 a = corners[i], b = corners[j];
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}

using Shape = std::function<float(Vector2)>; // negative inside

// Turns a description into a function that keeps its own copies of the numbers, so the Json
// needn't outlive it. Unknown keys are refused first.
Shape ReadShape(const Json& json) {
    json.CheckKeys("shape", {"box", "disc", "line", "polygon", "width", "radius"});
    Shape shape;
    float width = Number(json["width"], 0);
    for (const auto& [key, value] : json.GetMembers()) {
        if (key == "box") {
            const auto& n = value.Elements();
            if (n.size() != 4) value.Fail("a box has a corner and a size");
            Vector2 half = Vector2(float(n[2].AsReal()), float(n[3].AsReal())) * 0.5f,
                    center = Vector2(float(n[0].AsReal()), float(n[1].AsReal())) + half;
            float radius = Number(json["radius"], 0);
            shape = [=](Vector2 p) {
                // Moving the corner inwards by the radius makes it round. For the box [4, 4, 56,
                // 56] with radius 13, the point (32, 62) has `away` (-15, 15) and the distance 15
                // + 0 - 13 = 2, as the box ends at 60.
                Vector2 away(std::abs(p.x - center.x) - half.x + radius,
                             std::abs(p.y - center.y) - half.y + radius);
                return Vector2(Max(away.x, 0), Max(away.y, 0)).Length() + Min(Max(away.x, away.y), 0) -
                       radius;
            };
        } else if (key == "disc") {
            const auto& n = value.Elements();
            if (n.size() != 3) value.Fail("a disc has a centre and a radius");
            Vector2 center(float(n[0].AsReal()), float(n[1].AsReal()));
            float radius = float(n[2].AsReal());
            shape = [=](Vector2 p) { return Distance(p, center) - radius; };
        } else if (key == "line") {
            shape = [points = Points(value), half = Number(json["width"], 5) / 2](Vector2 p) {
                float nearest = 1e9f;
                for (size_t i = 1; i < points.size(); ++i)
                    nearest = Min(nearest, DistanceToLine(p, points[i - 1], points[i]));
                return nearest - half;
            };
            // Returns before the outline step below, since a line's width is its thickness.
            return shape;
        } else if (key == "polygon") {
            shape = [points = Points(value)](Vector2 p) {
                float nearest = 1e9f;
                // The remainder joins the last corner to the first. The distance to the edges has
                // no sign, so IsInside provides it.
                for (size_t i = 0; i < points.size(); ++i)
                    nearest = Min(nearest, DistanceToLine(p, points[i], points[(i + 1) % points.size()]));
                return IsInside(p, points) ? -nearest : nearest;
            };
        }
    }
    if (!shape) json.Fail("a shape is a box, a disc, a line or a polygon");
    if (width <= 0) return shape;
    // Leaves a band that reaches inwards from the edge. With width 4, the distances 0 and -4 both
    // become 0, and -2, the middle of the band, stays -2.
    return [shape, width](Vector2 p) { return std::abs(shape(p) + width / 2) - width / 2; };
}

// A text in the middle of a sprite, as large as space allows.
class Lettering {
public:
    // Measures the text at the wanted size, then shrinks it to leave 18 units free. On a sprite 64
    // wide, a text of 92 gets the factor 46 / 92 = 0.5, so size 34 becomes 17. Text that fits is
    // never enlarged.
    Lettering(std::string_view text, float spriteWidth, float size) {
        TextStyle style{.font = Assets::Load<Font>("Fonts/Title"), .size = size, .align = TextAlign::Center};
        style.wrap = style.readTags = false;
        float width = MeasureText(text, style).x;
        style.size *= Min(1, (spriteWidth - 18) / Max(width, 1));
        _layout.Build(text, style, {spriteWidth, SpriteSheet::Height});

        // Capitals are centred, whatever extends above and below them.
        float middle = style.font->GlyphHeight(U'X') * style.size / 2;
        // Puts half the height of an X at the sprite's middle, 32. If that half is 12 and the
        // baseline is at 15, all corners move up by 5. This must come before any point is tested,
        // as the corners also decide which letter a point belongs to.
        float shift = SpriteSheet::Height / 2.0f - middle - _layout.lines[0].baseline;
        _scale = GlyphAtlas::DistanceRange * style.size;
        for (TextCharacter& letter : _layout.characters)
            for (Vector2& corner : letter.corners) corner.y += shift;
        for (const TextCharacter& letter : _layout.characters)
            if (letter.hasQuad)
                GlyphAtlas::ReadPage(letter.page, Page(letter.page).version, Page(letter.page).pixels);
    }

    // Points outside all letters keep the huge distance, which Cover turns into 0. Within a
    // letter's rectangle the atlas holds 0.5 on the outline and more inside, so a sample of 0.75
    // gives minus half of `_scale`.
    float operator()(Vector2 p) const {
        float nearest = 1e9f;
        for (const TextCharacter& letter : _layout.characters) {
            Vector2 min = letter.corners[0], max = letter.corners[2];
            if (!letter.hasQuad || p.x < min.x || p.y < min.y || p.x > max.x || p.y > max.y) continue;
            Vector2 share((p.x - min.x) / (max.x - min.x), (p.y - min.y) / (max.y - min.y));
            Vector2 at = letter.uv[0] + (letter.uv[2] - letter.uv[0]) * share;
            nearest = Min(nearest, (0.5f - Sample(Page(letter.page).pixels, at)) * 2 * _scale);
        }
        return nearest;
    }

private:
    struct AtlasPage {
        uint32_t version = 0;
        std::vector<uint8_t> pixels;
    };
    // Each thread has its own copies of the pages, which outlive the single Lettering. It must
    // therefore be used on the thread that made it. A call for a higher page can move the vector's
    // elements, so don't hold on to a reference across calls for other pages.
    static AtlasPage& Page(int page) {
        static thread_local std::vector<AtlasPage> pages;
        if (int(pages.size()) <= page) pages.resize(size_t(page) + 1);
        return pages[size_t(page)];
    }
    static float Sample(const std::vector<uint8_t>& pixels, Vector2 uv) {
        constexpr int size = GlyphAtlas::PageSize;
        // Texel centres lie at halves. A position of 10.5 texels becomes 10 with no remainder and
        // reads exactly texel 10; others blend four neighbours, which are clamped at the edges of
        // the page.
        float x = uv.x * size - 0.5f, y = uv.y * size - 0.5f;
        int column = FloorToInt(x), row = FloorToInt(y);
        auto at = [&](int i, int j) {
            return float(pixels[size_t(Clamp(j, 0, size - 1) * size + Clamp(i, 0, size - 1))]) / 255;
        };
        float fx = x - float(column), fy = y - float(row);
        return Lerp(Lerp(at(column, row), at(column + 1, row), fx),
                    Lerp(at(column, row + 1), at(column + 1, row + 1), fx), fy);
    }

    TextLayout _layout;
    float _scale = 1;
};

// An edge through the pixel's centre covers half of it; half a pixel further in covers all, half a
// pixel further out nothing.
float Cover(float distance) { return Clamp01(0.5f - distance); }
}

// Arranges the sprites in rows on a texture.
class SheetPainter {
public:
    // Paints all sprites first, as the texture's height is known only after the last row. Until
    // then `uvMin` and `uvMax` hold pixels; the loop at the end divides them by the final size.
    // `_shapes` refers into `source`, which must outlive the painter.
    SheetPainter(const Json& source, bool outlined) : _shapes(source["shapes"]), _outlined(outlined) {
        source.CheckKeys("sheet", {"shapes", "sprites"});
        for (const auto& [name, sprite] : source["sprites"].GetMembers()) Paint(name, sprite);
        _pixels.height = _y + SpriteSheet::Height + Gap;
        _pixels.pixels.resize(size_t(Width) * size_t(_pixels.height) * 4);
        _sheet->texture = std::make_shared<Texture>(std::move(_pixels));
        _sheet->texture->repeats = false;
        for (auto& [name, entry] : _sheet->_sprites) {
            Sprite& sprite = *entry.sprite;
            Vector2 whole(Width, float(_sheet->texture->image.height));
            sprite.texture = _sheet->texture;
            sprite.uvMin = {sprite.uvMin.x / whole.x, sprite.uvMin.y / whole.y};
            sprite.uvMax = {sprite.uvMax.x / whole.x, sprite.uvMax.y / whole.y};
            // Within a line it is a little taller than capitals.
            float height = 1.2f;
            // A sprite of 80 by 64 becomes 1.5 by 1.2. The entry stores a plain pointer to the
            // sheet, since a shared one would make the sheet own itself.
            Vector2 size = sprite.size * (height / SpriteSheet::Height);
            entry.inlined = {size, size.x + 0.06f, 0.24f, sprite.uvMin, sprite.uvMax, _sheet.get()};
        }
    }

    std::shared_ptr<SpriteSheet> Result() { return _sheet; }

private:
    static constexpr int Width = 1024, Gap = 4;

    // Inline shapes, or those with that name.
    std::vector<Shape> Shapes(const Json& json) const {
        // A text is looked up among the sheet's shapes, anything else is the list itself. Null
        // gives an empty list, so a sprite can do without ink or paint.
        const Json* list = json.IsText() ? _shapes.Find(json.AsText()) : &json;
        if (!list) json.Fail("there are no shapes named '" + json.AsText() + "'");
        std::vector<Shape> shapes;
        if (!list->IsNull())
            for (const Json& shape : list->Elements()) shapes.push_back(ReadShape(shape));
        return shapes;
    }

    void Paint(const std::string& name, const Json& json) {
        // A text alone goes on the first of the sheet's shapes.
        bool isPlain = json.IsText();
        if (!isPlain) json.CheckKeys("sprite", {"text", "size", "width", "body", "ink", "paint"});
        int width = isPlain ? SpriteSheet::Height : int(Number(json["width"], SpriteSheet::Height));
        const Json& text = isPlain ? json : json["text"];
        // Without a body of its own, a sprite gets the first entry of "shapes", so the order in
        // the content matters.
        std::vector<Shape> body =
            Shapes(isPlain || json["body"].IsNull() ? _shapes.GetMembers().at(0).second : json["body"]);
        std::vector<Shape> ink = Shapes(isPlain ? Json() : json["ink"]);
        std::vector<Shape> paint = Shapes(isPlain ? Json() : json["paint"]);
        if (!text.IsNull())
            ink.push_back(Lettering(text.AsText(), float(width), isPlain ? 34 : Number(json["size"], 34)));

        // Starts a new row when the sprite and its gap no longer fit. Sprites 64 wide take 68
        // each, so 15 fill a row exactly: the last starts at 956 and ends with its gap at 1024.
        if (_x + width + Gap > Width) _x = Gap, _y += SpriteSheet::Height + Gap;
        _pixels.width = Width;
        // The width is fixed, so enlarging only adds rows at the end and leaves painted pixels
        // where they are.
        _pixels.pixels.resize(size_t(Width) * size_t(_y + SpriteSheet::Height + Gap) * 4);
        for (int y = 0; y < SpriteSheet::Height; ++y)
            for (int x = 0; x < width; ++x) {
                Vector2 p(float(x) + 0.5f, float(y) + 0.5f);
                float covered = 0, written = 0;
                for (const Shape& shape : body) {
                    float distance = shape(p);
                    // The outlined variant keeps a band of 4 pixels inside the body's edge, by the
                    // same sum as in ReadShape.
                    covered = Max(covered, Cover(_outlined ? std::abs(distance + 2) - 2 : distance));
                }
                for (const Shape& shape : ink) written = Max(written, Cover(shape(p)));
                // Ink is cut out of a full body: where it covers a quarter of a pixel, 0.75
                // remains. In an outlined sheet the body is empty, so the ink is drawn instead.
                // Paint comes after both and can't be cut.
                float alpha = _outlined ? Max(covered, written) : covered * (1 - written);
                for (const Shape& shape : paint) alpha = Max(alpha, Cover(shape(p)));
                uint8_t* pixel = _pixels.At(_x + x, _y + y);
                // Only alpha is written here; PaintSheet sets the colour of the whole sheet.
                pixel[3] = uint8_t(alpha * 255 + 0.5f);
            }
        auto sprite = std::make_shared<Sprite>();
        sprite->name = name;
        sprite->size = {float(width), SpriteSheet::Height};
        sprite->uvMin = {float(_x), float(_y)};
        sprite->uvMax = sprite->uvMin + sprite->size;
        _sheet->_sprites[name].sprite = std::move(sprite);
        _x += width + Gap;
    }

    const Json& _shapes;
    bool _outlined;
    std::shared_ptr<SpriteSheet> _sheet = std::make_shared<SpriteSheet>();
    Image _pixels;
    int _x = Gap, _y = Gap;
};

// A sheet can also show another one's sprites as outlines.
static std::shared_ptr<SpriteSheet> ReadSheet(const std::string& file, bool outlined) {
    return Assets::InFile(file, [&] {
        const Json source = Json::Load(file);
        // The second call passes `outlined`, which ignores the original's own "outlineOf". So this
        // goes one step deep at most, and sheets that name each other can't loop.
        const Json* original = outlined ? nullptr : source.Find("outlineOf");
        return original ? ReadSheet(Assets::FindFile(original->AsText(), {".json"}), true)
                        : SheetPainter(source, outlined).Result();
    });
}

// All peers in a process share their sheets.
static std::shared_ptr<SpriteSheet> PaintSheet(const std::string& path) {
    static std::mutex lock;
    // The table is never destroyed and never drops a sheet, so the plain pointers in inline
    // sprites and from FindInline stay valid while the process runs.
    static auto& loaded = *new std::unordered_map<std::string, std::shared_ptr<SpriteSheet>>();
    std::string file = Assets::FindFile(path, {".json"});
    if (file.empty()) return nullptr;
    // The lock is held while painting, so a second thread that wants the same sheet waits and then
    // finds it finished, with its colours set. ReadSheet calls itself and not this function, which
    // would lock the mutex twice.
    std::lock_guard guard(lock);
    std::shared_ptr<SpriteSheet>& sheet = loaded[file];
    if (sheet) return sheet;

    sheet = ReadSheet(file, false);
    // White throughout; otherwise, the colour of the empty areas would shine through at the edges.
    auto& pixels = sheet->texture->image.pixels;
    for (size_t i = 0; i < pixels.size(); i += 4) pixels[i] = pixels[i + 1] = pixels[i + 2] = 255;
    return sheet;
}

// Prompts ask for theirs in every frame. Only sheets that exist are kept, since texts from a host can name
// any number of others.
static PeerLocal<std::unordered_map<std::string, std::shared_ptr<SpriteSheet>>> s_known;
// A hit avoids both the search for the file and the lock that all peers share. A sheet that
// doesn't exist is searched for again on each call.
static std::shared_ptr<SpriteSheet> LoadSheet(const std::string& path) {
    auto known = s_known->find(path);
    if (known != s_known->end()) return known->second;
    std::shared_ptr<SpriteSheet> sheet = PaintSheet(path);
    if (sheet) (*s_known)[path] = sheet;
    return sheet;
}

std::shared_ptr<SpriteSheet> SpriteSheet::Load(const std::string& name) {
    return LoadSheet("Sprites/" + name);
}

std::shared_ptr<Sprite> SpriteSheet::Find(const std::string& name) const {
    auto found = _sprites.find(name);
    return found == _sprites.end() ? nullptr : found->second.sprite;
}

// Null if the sheet or the sprite is missing. Otherwise the result points into the sheet's own map
// and belongs to it.
const InlineSprite* SpriteSheet::FindInline(const SpriteTag& tag) {
    auto sheet = Load(tag.sheet);
    if (!sheet) return nullptr;
    auto found = sheet->_sprites.find(tag.name);
    return found == sheet->_sprites.end() ? nullptr : &found->second.inlined;
}

// Tries the path as a picture first, then splits it at the last slash: "Sprites/Symbols/gear" is
// the sprite "gear" of the sheet "Sprites/Symbols". Null if neither exists.
std::shared_ptr<Sprite> LoadAsset(const Json& source, const Sprite*) {
    const std::string& path = source.AsText();
    std::shared_ptr<Sprite> sprite;
    if (auto texture = Assets::Load<Texture>(path)) {
        sprite = std::make_shared<Sprite>();
        sprite->name = texture->name;
        sprite->size = {float(texture->Width()), float(texture->Height())};
        // Comes last because moving the texture away empties the pointer that the lines above
        // read.
        sprite->texture = std::move(texture);
    } else if (size_t end = path.rfind('/'); end != path.npos) {
        if (auto sheet = LoadSheet(path.substr(0, end))) sprite = sheet->Find(path.substr(end + 1));
    }
    if (sprite) Assets::Remember(sprite.get(), path);
    return sprite;
}
