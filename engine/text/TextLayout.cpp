// 1. Read the tags and apply upper or lower case.
// 2. Shape runs of characters that share a font and a spacing; sprites are on their own.
// 3. Fill lines up to the box's width, and break them at spaces, after hyphens, and between ideographs or
//    Japanese phrases.
// 4. Place the lines one below the other, align them, and make the quads.
#include "engine/text/TextLayout.h"

#include "engine/data/Unicode.h"

#include <algorithm>

namespace {

constexpr char32_t LineBreak = '\n', ZeroWidthSpace = 0x200B;

bool IsSpace(char32_t c) { return c == ' ' || c == '\t' || c == 0x3000; }

// Chinese lines break almost anywhere, Japanese ones preferably between phrases; Korean has spaces.
bool IsIdeograph(char32_t c) { return (c >= 0x2E80 && c < 0xA000) || (c >= 0xF900 && c < 0xFB00); }
bool IsHiragana(char32_t c) { return c > 0x3040 && c < 0x30A0; }
bool IsKatakana(char32_t c) { return c > 0x30A0 && c < 0x3100 && c != U'・'; }
bool IsKanji(char32_t c) { return c >= 0x3400 && IsIdeograph(c); }

bool IsOneOf(std::u32string_view list, char32_t c) { return list.find(c) != list.npos; }

// Characters that must not start a line, and ones that must not end it.
bool Clings(char32_t c) {
    return IsOneOf(
        U"、。，．：；！？）」』】〕〉》”’・ー々ぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶ…!?.,:;)%", c);
}
bool Opens(char32_t c) { return IsOneOf(U"（「『【〔〈《“‘(", c); }

bool MayBreakBetween(char32_t a, char32_t b, bool wordsAreMarked) {
    if (IsSpace(b) || Clings(b) || Opens(a) || (IsKatakana(a) && IsKatakana(b))) return false;
    if (IsSpace(a) || a == ZeroWidthSpace || a == '-' || a == 0x2013 || a == 0x2014) return true;
    return !wordsAreMarked && (IsIdeograph(a) || IsIdeograph(b));
}

// A character with its glyph, before it has a place.
struct Piece {
    char32_t character;
    const Font* font = nullptr;
    const InlineSprite* sprite = nullptr;
    float advance = 0, scale = 1;
    std::vector<Font::ShapedGlyph> glyphs; // one, none after a ligature, several for composed letters
};

class Builder {
public:
    Builder(std::string_view text, const TextStyle& style)
        : _style(style), _text(ParseMarkup(text, style.readTags)) {}

    void Build(Vector2 box, TextLayout& out) {
        Shape();
        BreakLines(box.x, out);
        PlaceLines(box, out);
        MakeQuads(out);
        MakeMarks(out);
    }

private:
    const MarkupState& StateOf(size_t i) const { return _text.states[size_t(_text.characters[i].state)]; }
    float Length(float value) const { return value < 0 ? -value : value * _style.size; }

    void Shape() {
        size_t count = _text.characters.size();
        _pieces.resize(count);
        for (size_t i = 0; i < count; ++i) {
            Piece& piece = _pieces[i];
            char32_t written = _text.characters[i].character;
            piece.character = written;
            if (_style.letters == TextCase::Upper || _style.letters == TextCase::SmallCaps)
                piece.character = UpperCase(written);
            if (_style.letters == TextCase::Lower) piece.character = LowerCase(written);
            if (_style.letters == TextCase::SmallCaps && piece.character != written) piece.scale = 0.8f;
            int sprite = _text.characters[i].sprite;
            if (sprite >= 0 && _style.findSprite)
                piece.sprite = _style.findSprite(_text.sprites[size_t(sprite)]);
            if (piece.character != LineBreak && sprite < 0) piece.font = &_style.font->For(piece.character);
        }

        for (size_t begin = 0; begin < count;) {
            size_t end = begin + 1;
            while (end < count && _pieces[end].font == _pieces[begin].font &&
                   _pieces[end].scale == _pieces[begin].scale &&
                   StateOf(end).monospace == StateOf(begin).monospace)
                ++end;
            if (_pieces[begin].font) ShapeRun(begin, end);
            begin = end;
        }

        for (size_t i = 0; i < count; ++i) {
            Piece& piece = _pieces[i];
            if (piece.sprite) piece.advance = piece.sprite->advance * _style.size;
            if (piece.character == LineBreak) continue;
            if (auto monospace = StateOf(i).monospace)
                piece.advance = Length(*monospace) * (IsWide(piece.character) ? 2 : 1);
            else
                piece.advance += _style.characterSpacing * _style.size;
        }
    }

    // The shaping library compares each mark or soft hyphen with all the others next to it, so their number
    // is limited. There is no kerning or ligature where a run is split, which nobody notices so rarely.
    void ShapeRun(size_t begin, size_t end) {
        constexpr size_t Longest = 500;
        for (; end - begin > Longest; begin += Longest) ShapePart(begin, begin + Longest);
        ShapePart(begin, end);
    }

    void ShapePart(size_t begin, size_t end) {
        std::u32string characters;
        for (size_t i = begin; i < end; ++i) characters += _pieces[i].character;
        for (const Font::ShapedGlyph& glyph :
             _pieces[begin].font->Shape(characters, !StateOf(begin).monospace)) {
            Piece& piece = _pieces[begin + glyph.character];
            piece.glyphs.push_back(glyph);
            piece.advance += glyph.advance * _style.size * piece.scale;
        }
    }

    // Whether a Japanese phrase begins there. Most of them end in hiragana, with something else behind it, but
    // some words continue: お金, 取り出す, 引っ込む, 三分の一, 1か所. Before hiragana, only を, は and が are likely
    // to end one (卵は いつも), and は and が can belong to a word: はがす, 上がる.
    bool BeginsPhrase(size_t i) const {
        char32_t before = i > 1 ? _pieces[i - 2].character : ' ';
        char32_t last = _pieces[i - 1].character, next = _pieces[i].character;
        if (IsSpace(last) || IsOneOf(U"\u200B、。，．：；！？・…!?.,:;を", last)) return true;
        if (!IsHiragana(last) || IsOneOf(U"おごっ", last) || (last == U'の' && next == U'一')) return false;
        if (IsHiragana(next))
            return IsOneOf(U"はが", last) && !IsOneOf(U"がるり", next) &&
                   (IsKanji(before) || IsKatakana(before) || before == U'で');
        return IsHiragana(before) || !IsOneOf(U"いえかきぎけげしじせちつてびべみめりれ", last);
    }

    void BreakLines(float width, TextLayout& out) {
        size_t count = _pieces.size();
        bool isJapanese = std::ranges::any_of(_pieces, IsHiragana, &Piece::character);
        // A text that marks where words end wants no other breaks between ideographs.
        bool wordsAreMarked = std::ranges::find(_pieces, ZeroWidthSpace, &Piece::character) != _pieces.end();
        for (size_t begin = 0; begin <= count;) {
            size_t end = begin, lastBreak = begin;
            bool isBetweenPhrases = false; // such a break is better than later ones
            float used = 0;
            for (; end < count && _pieces[end].character != LineBreak; ++end) {
                if (end > begin &&
                    MayBreakBetween(_pieces[end - 1].character, _pieces[end].character, wordsAreMarked)) {
                    bool isGood = !isJapanese || BeginsPhrase(end);
                    if (isGood || !isBetweenPhrases) lastBreak = end;
                    isBetweenPhrases |= isGood;
                }
                used += _pieces[end].advance;
                bool full = _style.wrap && used > width + 0.01f && !IsSpace(_pieces[end].character);
                if (full && end > begin) {
                    end = lastBreak > begin ? lastBreak : end; // a word longer than the line is split
                    break;
                }
            }
            TextLine line;
            line.firstCharacter = int(begin);
            line.characterCount = int(end - begin);
            out.lines.push_back(line);
            bool broken = end < count && _pieces[end].character == LineBreak;
            if (end == count && !broken) return;
            begin = end + (broken ? 1 : 0);
        }
    }

    void PlaceLines(Vector2 box, TextLayout& out) {
        float top = 0; // downward from the top of the first line
        const Font& own = *_style.font;
        for (TextLine& line : out.lines) {
            line.ascent = own.Ascent() * _style.size;
            line.descent = own.Descent() * _style.size;
            line.height = (own.LineHeight() + _style.lineSpacing) * _style.size;
            float width = 0, visible = 0;
            for (int i = line.firstCharacter; i < line.firstCharacter + line.characterCount; ++i) {
                width += _pieces[size_t(i)].advance;
                if (!IsSpace(_pieces[size_t(i)].character)) visible = width;
            }
            // The tags at the end of a line determine the distance to the next.
            TextAlign align = _style.align;
            if (line.characterCount > 0) {
                align = StateOf(size_t(line.firstCharacter)).align.value_or(align);
                if (auto height = StateOf(size_t(line.firstCharacter + line.characterCount - 1)).lineHeight)
                    line.height = Length(*height);
            }
            float room = box.x - visible;
            line.left = align == TextAlign::Left ? 0 : align == TextAlign::Right ? room : room / 2;
            line.right = line.left + visible;
            line.baseline = -(top + line.ascent);
            out.size.x = std::max(out.size.x, visible);
            out.size.y = std::max(out.size.y, top + line.ascent + line.descent);
            top += line.height;
        }
        float room = box.y - out.size.y;
        float shift = _style.verticalAlign == TextVerticalAlign::Top      ? box.y
                      : _style.verticalAlign == TextVerticalAlign::Bottom ? box.y - room
                                                                          : box.y - room / 2;
        for (TextLine& line : out.lines) line.baseline += shift;
    }

    void MakeQuads(TextLayout& out) {
        int visible = 0;
        out.characters.resize(_pieces.size());
        for (size_t i = 0; i < _pieces.size(); ++i) {
            out.characters[i].character = _text.characters[i].character;
            out.characters[i].visibleFrom = visible += _text.characters[i].character > 0xFFFF ? 2 : 1;
        }
        for (size_t l = 0; l < out.lines.size(); ++l) {
            const TextLine& line = out.lines[l];
            float pen = line.left;
            for (int i = line.firstCharacter; i < line.firstCharacter + line.characterCount; ++i) {
                TextCharacter& character = out.characters[size_t(i)];
                character.line = int(l);
                character.left = pen;
                MakeQuad(_pieces[size_t(i)], StateOf(size_t(i)), {pen, line.baseline}, character,
                         out.isUnfinished);
                pen += _pieces[size_t(i)].advance;
                character.right = pen;
            }
        }
    }

    void MakeQuad(const Piece& piece, const MarkupState& state, Vector2 pen, TextCharacter& out,
                  bool& isUnfinished) {
        out.color = state.color ? Color(state.color->r, state.color->g, state.color->b,
                                        state.color->a * _style.color.a)
                                : _style.color;
        float size = _style.size * piece.scale;
        if (piece.sprite) {
            const SpriteTag& tag =
                _text.sprites[size_t(_text.characters[size_t(&piece - _pieces.data())].sprite)];
            if (!tag.tint) out.color = Color(1, 1, 1, _style.color.a);
            out.sheet = piece.sprite->sheet;
            Vector2 min = pen - Vector2(0, piece.sprite->descent * size);
            SetQuad(out, min, min + piece.sprite->size * size, piece.sprite->uvMin, piece.sprite->uvMax);
            return;
        }
        if (piece.glyphs.empty()) return;
        // For a letter composed of several glyphs, only the first is shown; fonts for the game's languages
        // have whole letters.
        const Font::ShapedGlyph& glyph = piece.glyphs.front();
        GlyphPicture picture = piece.font->Picture(glyph.glyph);
        isUnfinished |= picture.isLate;
        if (picture.page < 0) return;
        out.page = picture.page;
        if (state.monospace) pen.x += (piece.advance - glyph.advance * size) / 2;
        Vector2 origin = pen + glyph.offset * size;
        SetQuad(out, origin + picture.min * size, origin + picture.max * size, picture.uvMin, picture.uvMax);
    }

    static void SetQuad(TextCharacter& out, Vector2 min, Vector2 max, Vector2 uvMin, Vector2 uvMax) {
        out.hasQuad = true;
        out.corners[0] = min, out.corners[1] = {min.x, max.y}, out.corners[2] = max,
        out.corners[3] = {max.x, min.y};
        out.uv[0] = uvMin, out.uv[1] = {uvMin.x, uvMax.y}, out.uv[2] = uvMax, out.uv[3] = {uvMax.x, uvMin.y};
    }

    // A single bar for neighbours in a line with the same colour.
    void MakeMarks(TextLayout& out) {
        for (const TextLine& line : out.lines)
            for (int i = line.firstCharacter; i < line.firstCharacter + line.characterCount; ++i) {
                auto mark = StateOf(size_t(i)).mark;
                if (!mark) continue;
                const TextCharacter& character = out.characters[size_t(i)];
                bool continues = i > line.firstCharacter && StateOf(size_t(i) - 1).mark == mark;
                if (continues) {
                    out.marks.back().rect.width = character.right - out.marks.back().rect.x;
                    continue;
                }
                Rect rect{character.left, line.baseline - line.descent, character.right - character.left,
                          line.ascent + line.descent};
                out.marks.push_back({rect, *mark, character.visibleFrom});
            }
    }

    const TextStyle& _style;
    MarkedText _text;
    std::vector<Piece> _pieces;
};
}

void TextLayout::Build(std::string_view text, const TextStyle& style, Vector2 box) {
    *this = {};
    Builder(text, style).Build(box, *this);
}

Vector2 MeasureText(std::string_view text, const TextStyle& style, float width) {
    TextLayout layout;
    TextStyle left = style;
    left.align = TextAlign::Left;
    layout.Build(text, left, {width, 0});
    return layout.size;
}
