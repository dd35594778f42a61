#include "engine/ui/canvas/UiText.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/GlyphTextures.h"
#include "engine/ui/canvas/SpriteSheet.h"

DESCRIBE_ENUM(TextAlign, Left, Center, Right)
DESCRIBE_ENUM(TextVerticalAlign, Top, Middle, Bottom)
DESCRIBE_ENUM(TextCase, AsWritten, Upper, Lower, SmallCaps)

COMPONENT_CLASS(UiText) {
    FIELDS(text, font, size, align, verticalAlign, letters, wraps, shrinks, readsTags, characterSpacing,
           lineSpacing, visibleCharacters);
}

namespace {
struct TextNotices {
    Event<UiText&> changed;
    uint32_t marks = 0;
    size_t letters = 0; // in all texts that are laid out
};
PeerLocal<TextNotices> s_notices;
}

Event<UiText&>& UiText::Changed() { return s_notices->changed; }

void UiText::MarkAllDirty() {
    ++s_notices->marks;
    LayoutChanged();
}

UiText::UiText() { raycastTarget = false; }

UiText::~UiText() { CountLetters(0); }

void UiText::OnEnable() {
    LayoutChanged();
    if (Canvas::Above(gameObject)) return;
    Canvas& own = gameObject.Add<Canvas>();
    own.kind = Canvas::InWorld;
}

// Layout

uint64_t UiText::Wording() const {
    struct {
        const void *font, *preprocessor;
        float size, characterSpacing, lineSpacing;
        uint8_t align, verticalAlign, letters, flags;
    } style{font->get(),
            preprocessor->get(),
            size,
            characterSpacing,
            lineSpacing,
            uint8_t(*align),
            uint8_t(*verticalAlign),
            uint8_t(*letters),
            uint8_t(*wraps | *readsTags << 1 | *shrinks << 2)};
    int64_t frame = _layout.isUnfinished ? Time::FrameNumber() : 0; // the next frame can do more
    return LookHash().Add(style).Add(s_notices->marks).Add(frame).Add(*text);
}

uint64_t UiText::Look() const { return LookHash().Add(Wording()).Add(visibleCharacters).Add(_edits); }

std::shared_ptr<Font> UiText::UsedFont() const { return *font ? *font : Assets::Load<Font>("Fonts/Body"); }

TextStyle UiText::Style() const {
    TextStyle style;
    style.font = UsedFont();
    style.size = size;
    style.color = color;
    style.align = align, style.verticalAlign = verticalAlign;
    style.letters = letters;
    style.wrap = wraps, style.readTags = readsTags;
    style.characterSpacing = characterSpacing, style.lineSpacing = lineSpacing;
    style.findSprite = &SpriteSheet::FindInline;
    return style;
}

TextStyle UiText::FittingStyle(const std::string& shown, Vector2 box) const {
    constexpr float Step = 0.94f, Rounding = 1.01f;
    TextStyle style = Style();
    bool mayFit = true;
    while (*shrinks && style.size * Step > size / 2) {
        if (mayFit) {
            Vector2 needed = MeasureText(shown, style, wraps ? box.x : 1e9f);
            if (needed.x <= box.x * Rounding && needed.y <= box.y * Rounding) break;
            mayFit = needed.y < box.y * 5; // at half the size it is a quarter as high
        }
        style.size *= Step;
    }
    return style;
}

static std::string LastPart(const std::string& text, size_t longest) {
    if (text.size() <= longest) return text;
    size_t begin = text.size() - longest;
    while (begin < text.size() && (uint8_t(text[begin]) & 0xC0) == 0x80) ++begin; // a whole character
    return text.substr(begin);
}

// The end of a text that is longer than any screen, since laying it out takes too long, and a host can send
// what it likes.
std::string UiText::Shown() const {
    constexpr size_t Longest = 10'000;
    std::string written = LastPart(text, Longest), shown;
    if (!*preprocessor) return written;
    bool well = Peer::Current().Run("text preprocessor", this,
                                    [&] { shown = preprocessor->get()->PreprocessText(written); });
    return well ? shown : written;
}

Vector2 UiText::PreferredSize(float width) const {
    uint64_t wording = Wording();
    for (const Measured& known : _measured) {
        bool hasSameLines = width == known.width || (width < known.width && width >= known.size.x);
        if (known.wording == wording && hasSameLines) return known.size;
    }
    Measured& measured = _measured[_nextMeasured ^= 1];
    measured = {wording, width, MeasureText(Shown(), Style(), wraps ? width : 1e9f)};
    // Rounding must not wrap the last word of a line that fits.
    measured.size = {Min(measured.size.x + 0.02f, Max(width, 0.02f)), measured.size.y};
    return measured.size;
}

TextLayout& UiText::Letters() {
    uint64_t wanted = LookHash().Add(Wording()).Add(color).Add(rect.Size());
    if (wanted != _laidOut) Rebuild();
    return _layout;
}

void UiText::CountLetters(size_t count) {
    if (count != _counted) s_notices->letters += count - std::exchange(_counted, count);
}

// Each letter takes up most of a kilobyte until it is drawn, and a host could show hundreds or thousands of
// long texts. An honest world has some ten thousand letters in total.
void UiText::Rebuild() {
    constexpr size_t Enough = 200'000, Few = 100;
    Vector2 box = rect.Size();
    std::string shown = Shown();
    CountLetters(0);
    if (s_notices->letters > Enough) shown = LastPart(shown, Few);
    _layout.Build(shown, FittingStyle(shown, box), box);
    CountLetters(_layout.characters.size());
    _laidOut = LookHash().Add(Wording()).Add(color).Add(box);
    ++_edits;
    Changed().Raise(*this);
}

void UiText::ShowLetters() { ++_edits; }

void UiText::Fill(UiMesh& mesh) {
    const TextLayout& layout = Letters();
    int limit = visibleCharacters < 0 ? INT32_MAX : visibleCharacters;
    Rect r = rect.GetRect();
    Vector2 origin(r.x, r.y);

    mesh.Use(nullptr);
    for (const TextMark& mark : layout.marks)
        if (mark.visibleFrom <= limit)
            mesh.AddBox({mark.rect.x + r.x, mark.rect.y + r.y, mark.rect.width, mark.rect.height},
                        {mark.color});
    for (const TextCharacter& letter : layout.characters) {
        if (!letter.hasQuad || letter.visibleFrom > limit) continue;
        Vector2 corners[4];
        for (int i = 0; i < 4; ++i) corners[i] = letter.corners[i] + origin;
        if (letter.sheet)
            mesh.Use(static_cast<const SpriteSheet*>(letter.sheet)->texture);
        else
            mesh.Use(GlyphTextures::Page(letter.page));
        mesh.AddQuad(corners, letter.uv, letter.color, letter.sheet ? UiVertex::Picture : UiVertex::Letter);
    }
}
