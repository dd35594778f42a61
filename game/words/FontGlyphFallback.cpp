/*
 * Replaces characters that a text's font can't draw, and finds the texts that need it. A changed
 * text without a preprocessor goes through Rewrite as a trial; if the result differs, it waits in
 * s_pending until s_flush attaches a Preprocessor and rebuilds it. From then on the Preprocessor
 * calls Rewrite itself, and OnTextChanged leaves the text alone.
 */
#include "game/words/FontGlyphFallback.h"

#include "engine/data/Unicode.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/controls/InputField.h"
#include "game/words/LocalizationManager.h"

#include <optional>
#include <unordered_map>

namespace {

// Refers to its text without relying on it to exist: once the text is gone, the string passes
// through unchanged.
class Preprocessor : public TextPreprocessor {
public:
    explicit Preprocessor(UiText& text) : _text(text) {}
    std::string PreprocessText(const std::string& written) override {
        return _text ? FontGlyphFallback::Rewrite(*_text, written) : written;
    }

private:
    Ref<UiText> _text;
};

TextPreprocessor* PreprocessorOf(const UiText& text) {
    return static_cast<const std::shared_ptr<TextPreprocessor>&>(text.preprocessor).get();
}

// The plain form of a character, in ASCII and possibly empty; nothing if it has no such form.
std::optional<std::u32string> PlainForm(char32_t c) {
    // Characters whose plain form is chosen by hand, looked up before any decomposition. The
    // inverted marks map to nothing and vanish.
    static const std::unordered_map<char32_t, std::u32string_view> special{
        {U'œ', U"oe"},  {U'Œ', U"OE"}, {U'æ', U"ae"},  {U'Æ', U"AE"},  {U'ß', U"ss"},  {U'ø', U"o"},
        {U'Ø', U"O"},   {U'ł', U"l"},  {U'Ł', U"L"},   {U'đ', U"d"},   {U'Đ', U"D"},   {U'ð', U"d"},
        {U'Ð', U"D"},   {U'þ', U"th"}, {U'Þ', U"TH"},  {U'ı', U"i"},   {U'«', U"\""},  {U'»', U"\""},
        {U'“', U"\""},  {U'”', U"\""}, {U'„', U"\""},  {U'‹', U"'"},   {U'›', U"'"},   {U'‘', U"'"},
        {U'’', U"'"},   {U'‚', U"'"},  {U'–', U"-"},   {U'—', U"-"},   {U'‐', U"-"},   {U'‑', U"-"},
        {U'…', U"..."}, {0xA0, U" "},  {0x202F, U" "}, {0x2009, U" "}, {0x2007, U" "}, {U'¿', U""},
        {U'¡', U""}};
    if (auto found = special.find(c); found != special.end()) return std::u32string(found->second);
    // Splits off the accents: "é" is "e" plus a mark, and "e" remains. If the rest is empty or not
    // ASCII, as with a Cyrillic letter, there is no plain form.
    std::u32string plain;
    for (char32_t part : Decompose(c))
        if (!IsMark(part)) plain += part;
    bool isAscii =
        !plain.empty() && std::all_of(plain.begin(), plain.end(), [](char32_t part) { return part < 128; });
    if (!isAscii || plain == std::u32string(1, c)) return std::nullopt;
    return plain;
}

// Some display fonts draw small letters as capitals.
bool IsCapsOnly(const Font& font) {
    static PeerLocal<std::unordered_map<const Font*, bool>> cache;
    auto [entry, isNew] = cache->emplace(&font, false);
    if (isNew) {
        float capital = font.GlyphHeight(U'X');
        entry->second = capital > 0 && font.GlyphHeight(U'x') >= 0.95f * capital;
    }
    return entry->second;
}

// Decides what happens to each character of a text.
struct Rewriter {
    // The font and the letter case must stay first: the fields below are computed from them, in
    // order of declaration.
    const Font& font;
    TextCase letters;
    bool capsOnly = IsCapsOnly(font);
    bool turkish = LocalizationManager::CurrentCulture().Language() == "tr";
    bool raises = letters == TextCase::Upper || letters == TextCase::SmallCaps;

    // Asks about the character as it will appear: for "é" in an upper-case text, the font needs
    // "É".
    bool Draws(char32_t c) const {
        if (raises) c = UpperCase(c);
        if (letters == TextCase::Lower) c = LowerCase(c);
        return font.Draws(c);
    }

    // In Turkish, i and ı are two letters, each with its own capital.
    char32_t Meant(char32_t c) const {
        if (turkish && c == U'i' && (raises || capsOnly)) return U'İ';
        if (turkish && c == U'I' && !raises && !capsOnly && letters == TextCase::Lower) return U'ı';
        // A font with nothing but capitals may have "É" and lack "é", so the capital gets a chance
        // before the accent is given up.
        return capsOnly && c >= 128 && !Draws(c) ? UpperCase(c) : c;
    }

    void Add(char32_t written, std::u32string& out) const {
        char32_t c = Meant(written);
        // ASCII is never replaced here. A character that has no plain form is kept even if the
        // font can't draw it.
        auto plain = c < 128 || Draws(c) ? std::nullopt : PlainForm(c);
        out += plain ? *plain : std::u32string(1, c);
    }
};

// Texts that nobody localizes need this too. They get it once such a character turns up, and are laid out again after
// the frame.
PeerLocal<std::vector<Ref<UiText>>> s_pending;

void OnTextChanged(UiText& text) {
    if (PreprocessorOf(text)) return;
    const std::string& written = text.text;
    if (FontGlyphFallback::Rewrite(text, written) != written) s_pending->push_back(text);
}

StartUp s_listen(StartUp::Reset, "FontGlyphFallback",
                 [] { UiText::Changed().AddStatic(&s_listen, [](UiText& text) { OnTextChanged(text); }); });

FrameHook s_flush(FrameStep::Removal, "FontGlyphFallback", [] {
    std::vector<Ref<UiText>> pending;
    // Takes the list out first, so that a text added during a rebuild goes to the next run and
    // doesn't disturb this loop.
    pending.swap(*s_pending);
    for (auto& text : pending)
        if (text && FontGlyphFallback::Attach(*text)) text->Rebuild();
});
}

namespace FontGlyphFallback {

std::string Rewrite(const UiText& text, const std::string& written) {
    std::shared_ptr<Font> font = written.empty() ? nullptr : text.UsedFont();
    if (!font) return written;
    Rewriter rewriter{*font, text.letters};
    bool isPlain = std::all_of(written.begin(), written.end(), [](char c) { return uint8_t(c) < 128; });
    // The common case ends here. Turkish has to go on, because a plain "i" may need to become "İ".
    if (isPlain && !rewriter.turkish) return written;
    std::u32string source = ToUtf32(written), result;
    size_t lastTagEnd = source.rfind(U'>');
    for (size_t i = 0; i < source.size(); ++i) {
        // Tags stay as they are.
        bool isTag = source[i] == U'<' && lastTagEnd != source.npos && i < lastTagEnd;
        size_t end = isTag ? source.find(U'>', i) : source.npos;
        if (end != source.npos) {
            result.append(source, i, end + 1 - i);
            // The loop's own step then moves past the ">". So "<b>é</b>" can become "<b>e</b>"
            // with its tags intact.
            i = end;
        } else {
            rewriter.Add(source[i], result);
        }
    }
    return result == source ? written : ToUtf8(result);
}

bool Attach(UiText& text) {
    // True if the present one is ours, so attaching twice does no harm.
    if (TextPreprocessor* present = PreprocessorOf(text))
        return dynamic_cast<Preprocessor*>(present) != nullptr;
    InputField* field = text.gameObject.GetInParents<InputField>(true);
    // What a player types has to show as typed. Other texts inside the field, such as a hint,
    // still get the fallback.
    if (field && field->display == &text) return false;
    text.preprocessor = std::make_shared<Preprocessor>(text);
    return true;
}
}
