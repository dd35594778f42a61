/*
 * Lays out short texts in a fixed style and checks the lines, characters and marks that come out.
 * Each case makes its own Page and builds into the same layout again and again, so a check reads
 * the result of the latest Build. Line turns a line's characters back into UTF-8 for comparing.
 * Widths follow from the text size of 20: an ideograph, one em wide, takes up 20.
 */
#include "engine/text/TextLayout.h"

#include "engine/data/Unicode.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"

#include <ctime>
#include <doctest/doctest.h>
#include <numeric>

namespace {

// The order of the members matters. They are initialised from top to bottom, so the scope is
// entered before the font loads, and destroyed the other way round, so the style lets go of its
// font before the peer ends.
struct Page {
    Peer peer{{}};
    Peer::Scope scope{peer};
    TextStyle style{.font = Assets::Load<Font>("Fonts/Body"), .size = 20};
    TextLayout layout;

    void Build(std::string_view text, float width = 1000, float height = 100) {
        layout.Build(text, style, {width, height});
    }
    std::string Line(size_t line) {
        std::u32string text;
        // `at` throws if the layout has fewer lines, which fails the case instead of reading past
        // the end.
        const TextLine& l = layout.lines.at(line);
        for (int i = 0; i < l.characterCount; ++i)
            text += layout.characters[size_t(l.firstCharacter + i)].character;
        return ToUtf8(text);
    }
};
}

TEST_CASE("lines break at spaces, after hyphens and between ideographs") {
    Page page;
    // The boxes are multiples of a measured word, so they follow the font. At 1.9 words, two words
    // can't share a line, which leaves "shift ", "shift-" and "shift".
    float word = MeasureText("shift", page.style).x;
    page.Build("shift shift-shift", word * 1.9f);
    REQUIRE(page.layout.lines.size() == 3);
    CHECK(page.Line(0) == "shift ");
    CHECK(page.Line(1) == "shift-");
    page.Build("shift...\u200Bshift", word * 2.2f);
    CHECK(page.Line(1) == "shift");        // and where a zero-width space allows it
    page.Build("shiftshift", word * 1.5f); // longer than the line, so it is split
    CHECK(page.layout.lines.size() == 2);
    page.Build("一\n\n二三。", 1000);
    CHECK(page.layout.lines.size() == 3);
    Font::GlobalFallbacks() = {Assets::Load<Font>("Fonts/Japanese")};
    // 45 has room for two ideographs, 40, but not for three, 60. The full stop would be alone on
    // the second line, so 三 goes down with it.
    page.Build("二三。", 45);
    REQUIRE(page.layout.lines.size() == 2);
    CHECK(page.Line(1) == "三。"); // no line starts with a full stop
    page.Build("一「二", 45);
    CHECK(page.Line(1) == "「二"); // and none ends with an opening bracket
    page.Build("一二\u200B三四", 65);
    CHECK(page.Line(1) == "三四"); // where words are marked, lines break only between them
}

TEST_CASE("Japanese lines break between phrases, if they can") {
    Page page;
    Font::GlobalFallbacks() = {Assets::Load<Font>("Fonts/Japanese")};
    // Each entry has the number of full-width characters that fit into a line, and the text with a
    // bar where a break is expected.
    const std::pair<int, std::string> texts[] = {
        {10, "水漏れを塞げるのは|普通の組織だけです。"},
        {7, "道具を|シュレッダーに|入れましょう。"},
        {9, "作業時間は|残り1時間です。"},
        {9, "卵を割ります。|終わりです。"},
        {6, "卵の殻から|取り出して、|お金を集める"},
        {6, "卵は|いつもです"},
        {8, "殻を|ノミではがせます"}, // は can belong to a word
        {7, "寿命の|三分の一まで|引っ込む"},
        {6, "全部|シュレッダー"},     // without kana that end a phrase
        {6, "つまらないで|しょうか"}, // nor any other good place
        {5, "どうしても|ちょっと"},   // no line begins with a small letter,
        {4, "ダイナマ|イト"},         // but all of them fit
        {4, "全部放进|粉碎机里"},     // Chinese breaks anywhere
    };
    for (const auto& [width, lines] : texts) {
        std::string text = lines, broken;
        std::erase(text, '|');
        // The extra 1 keeps rounding from pushing out the last character of a full line, such as
        // the seven of シュレッダーに in 141.
        page.Build(text, float(width) * 20 + 1);
        for (size_t i = 0; i < page.layout.lines.size(); ++i) broken += (i ? "|" : "") + page.Line(i);
        CHECK(broken == lines);
    }
    // Twelve characters at six a line could fill exactly two lines. Three are expected, although
    // 50 is only two and a half times the text size.
    page.Build("水を今すぐ飲みましょう。", 121, 50);
    CHECK(page.layout.lines.size() == 3); // in a low box, too: it may still grow
}

TEST_CASE("text is where its alignment puts it, and characters know their place") {
    Page page;
    float width = MeasureText("egg", page.style).x;
    page.Build("egg");
    CHECK(page.layout.lines[0].left == 0);
    // y is up, so the baseline lies below the top edge, 100, by the ascent, which is a share of
    // the size.
    CHECK(page.layout.lines[0].baseline == doctest::Approx(100 - page.style.font->Ascent() * 20));
    page.style.align = TextAlign::Right;
    page.style.verticalAlign = TextVerticalAlign::Bottom;
    page.Build("egg");
    CHECK(page.layout.lines[0].right == doctest::Approx(1000));
    CHECK(page.layout.lines[0].left == doctest::Approx(1000 - width));
    CHECK(page.layout.lines[0].baseline == doctest::Approx(page.layout.lines[0].descent));
    for (const TextCharacter& c : page.layout.characters) {
        CHECK(c.hasQuad);
        CHECK(c.corners[0].x < c.corners[2].x);
        CHECK(c.corners[0].y < c.corners[2].y);
    }
}

TEST_CASE("tags colour, mark, space and align the text between them") {
    Page page;
    Color red{1, 0, 0, 1}, white;
    // Tags take up no index: a to e are characters 0 to 4.
    page.Build("a<color=#FF0000>b<color=#00FF00>c</color>d</color>e <x> <noparse><color=#FF0000></noparse>");
    auto& letters = page.layout.characters;
    CHECK(letters[0].color == white);
    CHECK(letters[1].color == red);
    CHECK(letters[3].color == red); // the outer colour is back
    CHECK(letters[4].color == white);
    CHECK(page.Line(0) == "abcde <x> <color=#FF0000>");

    page.Build("<color=#FF0000>" + EscapeMarkup("<color=#00FF00><</noparse>") + "</color>");
    CHECK(page.Line(0) == "<color=#00FF00><</noparse>");

    page.Build("<mspace=0.6em>iW.</mspace>");
    // 0.6 of the size 20 is 12, for the narrow i as for the wide W.
    for (auto& letter : page.layout.characters) CHECK(letter.right - letter.left == doctest::Approx(12));

    // A line height of 0 puts the second line onto the first, so a name at the left and a number
    // at the right share a row.
    page.Build("<line-height=0>1. Name</line-height>\n<align=right>99</align>\nnext");
    REQUIRE(page.layout.lines.size() == 3);
    CHECK(page.layout.lines[0].baseline == page.layout.lines[1].baseline);
    CHECK(page.layout.lines[1].right == doctest::Approx(1000));
    CHECK(page.layout.lines[2].baseline < page.layout.lines[1].baseline);

    page.Build("to <mark=#000000FF>be</mark> or");
    REQUIRE(page.layout.marks.size() == 1);
    CHECK(page.layout.marks[0].rect.x == page.layout.characters[3].left);

    page.style.readTags = false;
    page.Build("<color=#FF0000>x");
    CHECK(page.Line(0) == "<color=#FF0000>x");
}

TEST_CASE("a sprite is a character in the line, tinted on request") {
    Page page;
    InlineSprite key{.size = {1, 1}, .advance = 1.2f};
    std::string asked;
    page.style.color = {0, 0, 1, 1};
    // Notes each request, so the comparison below also shows that each tag is looked up just once,
    // in the order of the text.
    page.style.findSprite = [&](const SpriteTag& tag) {
        asked += tag.sheet + "/" + tag.name + " ";
        return &key;
    };
    page.Build(R"(<sprite="KeyIcons" name="kb_w" tint=1>  Go <sprite="KeyIcons" name="kb_s">)");
    CHECK(asked == "KeyIcons/kb_w KeyIcons/kb_s ");
    CHECK(page.layout.characters[0].right == doctest::Approx(24));
    CHECK(page.layout.characters[0].color == Color(0, 0, 1));
    CHECK(page.layout.characters.back().color == Color(1, 1, 1));
}

TEST_CASE("a font provides characters that another lacks") {
    Page page;
    const Font& body = *page.style.font;
    CHECK(body.Has(U'Ж'));
    CHECK(!body.Has(U'卵'));
    CHECK(&body.For(U'卵') == &body); // no font has it yet
    Font::GlobalFallbacks() = {Assets::Load<Font>("Fonts/Japanese")};
    CHECK(&body.For(U'卵') == Font::GlobalFallbacks()[0].get());
    CHECK(&Assets::Load<Font>("Fonts/Title")->For(U'卵') == Font::GlobalFallbacks()[0]->bold.get());
    page.Build("Egg Яйцо 卵 😀x");
    for (auto& c : page.layout.characters)
        if (c.character != ' ' && c.character != U'😀') CHECK(c.hasQuad);
    // There are 13 characters, and the emoji takes two UTF-16 units, so x, the last, needs a limit
    // of 14.
    CHECK(page.layout.characters.back().visibleFrom ==
          int(page.layout.characters.size()) + 1); // 😀 counts as two
}

TEST_CASE("whatever a text is made of, laying it out doesn't take long") {
    Page page;
    auto repeat = [](std::string_view part, size_t times = 20'000) {
        std::string text;
        for (size_t i = 0; i < times; ++i) text += part;
        return text;
    };
    std::clock_t begin = std::clock();
    // Soft hyphens, combining marks, many "<" with a single ">" and colours that are never closed:
    // at 20,000 of each, work that grows with the square of the length would show.
    for (const std::string& text :
         {repeat("\u00AD"), repeat("\u05B0"), repeat("<") + ">", repeat("<color=red>a")})
        page.Build(text);
    CHECK(double(std::clock() - begin) / CLOCKS_PER_SEC < 2);

    // Drawing letters takes longest, so a text with very many of them gets them bit by bit.
    Font::GlobalFallbacks() = {Assets::Load<Font>("Fonts/Japanese")};
    // 2000 different characters, counting up from U+5000, so that none can reuse the picture of
    // another.
    std::u32string many(2000, U' ');
    std::iota(many.begin(), many.end(), char32_t(0x5000));
    page.Build(ToUtf8(many.substr(0, 600))); // as many as a whole scene has
    CHECK(!page.layout.isUnfinished);
    page.Build(ToUtf8(many));
    CHECK(page.layout.isUnfinished);
    for (int frame = 0; frame < 5; ++frame) {
        page.peer.Frame(0.02);
        page.Build(ToUtf8(many));
    }
    CHECK(!page.layout.isUnfinished);

    // Nor does it take all memory: letters without room are left out until there is some again.
    auto drawn = [&] {
        page.peer.Frame(0.02);
        page.Build("\u7530");
        return page.layout.characters[0].hasQuad;
    };
    // Keeps the old limit to put it back below, as it would otherwise apply to later cases, too.
    int usual = std::exchange(GlyphAtlas::mostPages, 1);
    CHECK(GlyphAtlas::IsFull());
    // Another range, up to U+6383, so no picture from before can serve. U+7530 in `drawn` is in
    // neither range.
    std::iota(many.begin(), many.end(), char32_t(0x6000));
    page.peer.Frame(0.02);
    page.Build(ToUtf8(many.substr(0, 900)));
    CHECK(!page.layout.characters[899].hasQuad);
    CHECK(!drawn());
    GlyphAtlas::mostPages = usual;
    GlyphAtlas::Clear();
    CHECK(drawn());
}
