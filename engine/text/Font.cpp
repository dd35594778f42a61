/*
 * Opens fonts, shapes characters into glyphs, and draws glyphs as distance fields into shared
 * atlas pages. Shape yields glyph numbers; Picture draws such a glyph on first use, has Place copy
 * it into a page, and remembers the result in the font's File. ReadPage then hands changed pages
 * to readers. Files, pictures and pages are common to all peers and change under one lock, while
 * loaded fonts and global fallbacks are kept per peer.
 */
#include "engine/text/Font.h"

#include "engine/base/Log.h"
#include "engine/data/Json.h"
#include "engine/objects/Assets.h"
#include "engine/objects/FrameBudget.h"
#include "engine/objects/Peer.h"
#include "engine/text/DistanceField.h"

#include <filesystem>
#include <ft2build.h>
#include <hb-ft.h>
#include <hb.h>
#include <map>
#include <mutex>
#include <unordered_map>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace {

constexpr int PixelSize = 48; // the size at which glyphs are drawn; their distances scale well up and down
constexpr int Spread = 8;     // pixels of distance on each side of the outline
// The library counts in 64ths of a pixel, so 3072 units are 1: an ascender of 2304 becomes 0.75.
constexpr float Unit = 1.0f / (64 * PixelSize); // the font library's unit, for text of size 1

// One lock for all fonts and the atlas: the font library's faces can only serve one thread at a time.
std::mutex s_mutex;

// It keeps counting through Clear. Otherwise a new page could reach the version a reader remembers
// from the old one, and the reader would keep the old pixels.
uint32_t s_changes = 0; // so that a page never has the same version twice

struct Page {
    std::vector<uint8_t> pixels = std::vector<uint8_t>(size_t(GlyphAtlas::PageSize) * GlyphAtlas::PageSize);
    uint32_t version = 0;
    int x = 0, y = 0, rowHeight = 0; // glyphs are placed in rows
};
std::vector<Page> s_pages;

// Finds room for the picture and copies it there. A picture without room isn't drawn.
GlyphPicture Place(const DistanceField& field) {
    int width = field.width, height = field.height, size = GlyphAtlas::PageSize;
    if (s_pages.empty()) s_pages.emplace_back();
    Page* page = &s_pages.back();
    // Only the last page is filled. When a row is full, the next starts below its tallest picture.
    if (page->x + width > size) {
        page->x = 0;
        page->y += page->rowHeight;
        page->rowHeight = 0;
    }
    if (page->y + height > size) {
        if (int(s_pages.size()) >= GlyphAtlas::mostPages) return {};
        // Growing the vector can move the pages, so the pointer is taken anew.
        page = &s_pages.emplace_back();
    }

    for (int row = 0; row < height; ++row)
        std::copy_n(&field.values[size_t(row * width)], width,
                    &page->pixels[size_t((page->y + row) * size + page->x)]);
    GlyphPicture picture;
    picture.page = int(s_pages.size()) - 1;
    // Rows are stored from the top, but a picture's min is its lower left corner, so uvMin gets
    // the larger row number.
    picture.uvMin = Vector2(float(page->x), float(page->y + height)) / float(size);
    picture.uvMax = Vector2(float(page->x + width), float(page->y)) / float(size);
    // One pixel stays free between pictures, so that filtering at an edge doesn't mix in the
    // neighbour.
    page->x += width + 1;
    page->rowHeight = std::max(page->rowHeight, height + 1);
    page->version = ++s_changes;
    return picture;
}

// The facility in a new script needs some 550 pictures at once, and some of its texts are drawn only once. A
// modified host could use every character there is, which takes many seconds, so later frames do the rest.
bool MayDrawAnother() {
    constexpr int MostInAFrame = 1000;
    static PeerLocal<FrameCount> drawn;
    return drawn->Allows(MostInAFrame);
}

FT_Library Library() {
    // If this throws, the variable stays uninitialized and the next call tries again.
    static FT_Library library = [] {
        FT_Library made;
        if (FT_Init_FreeType(&made)) throw std::runtime_error("the font library can't be started");
        return made;
    }();
    return library;
}
}

// An opened font file. Peers share it.
struct Font::File {
    FT_Face face = nullptr;
    hb_font_t* shaper = nullptr;
    std::unordered_map<uint32_t, GlyphPicture> pictures;

    File(const std::string& path, int index) {
        if (FT_New_Face(Library(), path.c_str(), index, &face))
            throw std::runtime_error(path + " is not a font");
        FT_Set_Pixel_Sizes(face, 0, PixelSize);
        // The shaper holds its own reference to the face, which lives until both are released.
        shaper = hb_ft_font_create_referenced(face);
        // Must match the flags for drawing, or advances wouldn't fit the pictures.
        hb_ft_font_set_load_flags(shaper, FT_LOAD_NO_HINTING);
    }
    ~File() {
        hb_font_destroy(shaper);
        FT_Done_Face(face);
    }

    // Callers hold the lock. Entries are never removed, so an opened file stays open.
    static std::map<std::pair<std::string, int>, std::shared_ptr<File>>& All() {
        static std::map<std::pair<std::string, int>, std::shared_ptr<File>> files;
        return files;
    }
    static std::shared_ptr<File> Open(const std::string& path, int index) {
        std::lock_guard lock(s_mutex);
        // If opening throws, an empty entry remains, and the next call tries again.
        std::shared_ptr<File>& file = All()[{path, index}];
        if (!file) file = std::make_shared<File>(path, index);
        return file;
    }
};

bool Font::Has(char32_t character) const {
    std::lock_guard lock(s_mutex);
    return FT_Get_Char_Index(file->face, character) != 0;
}

float Font::GlyphHeight(char32_t character) const {
    std::lock_guard lock(s_mutex);
    if (!FT_Get_Char_Index(file->face, character)) return 0;
    if (FT_Load_Char(file->face, character, FT_LOAD_NO_HINTING)) return 0;
    return float(file->face->glyph->metrics.height) * Unit;
}

// These metrics are set when the file is opened and don't change after that, so they are read
// without the lock.
float Font::Ascent() const { return float(file->face->size->metrics.ascender) * Unit; }
float Font::Descent() const { return float(-file->face->size->metrics.descender) * Unit; }
bool Font::IsBold() const { return file->face->style_flags & FT_STYLE_FLAG_BOLD; }
float Font::LineHeight() const { return float(file->face->size->metrics.height) * Unit; }

std::vector<Font::ShapedGlyph> Font::Shape(std::span<const char32_t> characters, bool joined) const {
    std::lock_guard lock(s_mutex);
    hb_buffer_t* buffer = hb_buffer_create();
    hb_buffer_add_codepoints(buffer, reinterpret_cast<const uint32_t*>(characters.data()),
                             int(characters.size()), 0, int(characters.size()));
    hb_buffer_guess_segment_properties(buffer);
    // Comes after the guess, which would choose right to left for scripts such as Arabic.
    hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
    // Both features are turned off for the whole run; passing a count of 0 leaves the library's
    // defaults.
    const hb_feature_t apart[] = {{HB_TAG('l', 'i', 'g', 'a'), 0, 0, ~0u},
                                  {HB_TAG('k', 'e', 'r', 'n'), 0, 0, ~0u}};
    hb_shape(file->shaper, buffer, apart, joined ? 0 : 2);

    unsigned count = 0;
    hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
    std::vector<ShapedGlyph> glyphs(count);
    // The cluster is the index of the first character a glyph stands for. If "ffi" at index 3
    // becomes one ligature, its glyph has 3, and no glyph has 4 or 5.
    for (unsigned i = 0; i < count; ++i)
        glyphs[i] = {infos[i].codepoint, infos[i].cluster,
                     Vector2(float(positions[i].x_offset), float(positions[i].y_offset)) * Unit,
                     float(positions[i].x_advance) * Unit};
    hb_buffer_destroy(buffer);
    return glyphs;
}

GlyphPicture Font::Picture(uint32_t glyph) const {
    std::lock_guard lock(s_mutex);
    auto known = file->pictures.find(glyph);
    if (known != file->pictures.end()) return known->second;
    // Nothing is stored for a late glyph, so asking again in a later frame can still draw it.
    // Known pictures are returned above and don't use up the allowance.
    if (!MayDrawAnother()) return {.isLate = true};

    // The empty picture is stored first: spaces, glyphs that fail and those without room are then
    // not tried again until Clear.
    GlyphPicture& picture = file->pictures[glyph];
    FT_GlyphSlot slot = file->face->glyph;
    if (FT_Load_Glyph(file->face, glyph, FT_LOAD_NO_HINTING) || slot->outline.n_points == 0) return picture;
    // 0x20000 is 2 in 16.16 fixed point. The outline is doubled instead of the face's size, which
    // the shaper and the metrics depend on.
    FT_Matrix twice{0x20000, 0, 0, 0x20000};
    FT_Outline_Transform(&slot->outline, &twice);
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL)) return picture;
    const FT_Bitmap& bitmap = slot->bitmap;
    // The bitmap belongs to the face's only slot and is overwritten by the next glyph, so the lock
    // must last until here.
    DistanceField field({bitmap.buffer, bitmap.pitch, int(bitmap.width), int(bitmap.rows), slot->bitmap_left,
                         slot->bitmap_top},
                        Spread);
    picture = Place(field);
    if (picture.page < 0) return picture;
    // A field with left -8 and width 48 reaches from -1/6 to 5/6 of the text size. Its margin is
    // included.
    picture.min = Vector2(float(field.left), float(field.top - field.height)) / PixelSize;
    picture.max = picture.min + Vector2(float(field.width), float(field.height)) / PixelSize;
    return picture;
}

namespace {
struct FontDescription {
    std::string name, file;
    int face = 0;
    std::vector<std::shared_ptr<Font>> fallbacks;
    std::shared_ptr<Font> bold;
    RECORD(FontDescription);
};
DESCRIBE_RECORD(FontDescription, name, file, face, fallbacks, bold)

struct PeerFonts {
    // Keys compare by address, and holding them keeps an address from being reused for another
    // description.
    std::unordered_map<std::shared_ptr<const FontDescription>, std::shared_ptr<Font>> loaded;
    std::vector<std::shared_ptr<Font>> globalFallbacks;
};
PeerLocal<PeerFonts> s_fonts;

const Font* FindIn(const Font& font, char32_t character, int depth) {
    if (font.Has(character)) return &font;
    // Ends the search when fonts name each other as fallbacks. A chain is followed through nine
    // fonts at most, each one's own fallbacks before its next sibling.
    if (depth == 8) return nullptr;
    for (const auto& fallback : font.fallbacks)
        if (const Font* found = FindIn(*fallback, character, depth + 1)) return found;
    return nullptr;
}
}

std::vector<std::shared_ptr<Font>>& Font::GlobalFallbacks() { return s_fonts->globalFallbacks; }

bool Font::Draws(char32_t character) const { return FindIn(*this, character, 0) != nullptr; }

const Font& Font::For(char32_t character) const {
    if (const Font* found = FindIn(*this, character, 0)) return *found;
    bool isBold = IsBold();
    // For a bold font, a fallback's bold version replaces the regular one, which is then not
    // searched itself.
    for (const auto& fallback : GlobalFallbacks())
        if (const Font* found = FindIn(isBold && fallback->bold ? *fallback->bold : *fallback, character, 0))
            return *found;
    return *this;
}

std::shared_ptr<Font> LoadAsset(const Json& source, const Font*) {
    // The pointer only selects the overload; without the cast to the description's type, this
    // function would call itself.
    auto description = LoadAsset(source, static_cast<const FontDescription*>(nullptr));
    if (!description) return nullptr;
    std::shared_ptr<Font>& font = s_fonts->loaded[description];
    if (font) return font;

    std::string path = "/usr/share/fonts/" + description->file;
    if (!std::filesystem::exists(path))
        throw JsonError(path +
                        " is missing; scripts/packages.txt lists the packages that contain the game's fonts");
    font = std::make_shared<Font>();
    font->name = description->name;
    font->fallbacks = description->fallbacks;
    font->bold = description->bold;
    font->file = Font::File::Open(path, description->face);
    return font;
}

namespace GlyphAtlas {

bool IsFull() {
    std::lock_guard lock(s_mutex);
    // True as soon as the last page is begun, while it may still have room.
    return int(s_pages.size()) >= mostPages;
}

void Clear() {
    std::lock_guard lock(s_mutex);
    s_pages.clear();
    // Remembered pictures point into the pages, so they must go together. Texts laid out before
    // still hold old places.
    for (auto& [path, file] : Font::File::All()) file->pictures.clear();
}

bool ReadPage(int page, uint32_t& version, std::vector<uint8_t>& pixels) {
    std::lock_guard lock(s_mutex);
    if (size_t(page) >= s_pages.size()) return false; // cleared in the meantime
    const Page& source = s_pages[size_t(page)];
    // A drawn page's version is at least 1, so a reader that starts with 0 gets it.
    if (source.version == version) return false;
    version = source.version;
    pixels = source.pixels;
    return true;
}
}
