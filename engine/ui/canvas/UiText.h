// A text. On an object without a canvas above it stands in the world by itself; its size and its rectangle's
// are then in metres.
//
// Each character has a quad that code may move and colour:
//
//     TextLayout& letters = text->Letters();
//     for (TextCharacter& letter : letters.characters)
//         for (Vector2& corner : letter.corners) corner.y += …;
//     text->ShowLetters(); // until the text is laid out again
#pragma once

#include "engine/objects/Event.h"
#include "engine/text/TextLayout.h"
#include "engine/ui/canvas/Graphic.h"
#include "engine/ui/layout/LayoutElement.h"

ENUM(TextAlign);
ENUM(TextVerticalAlign);
ENUM(TextCase);

// Rewrites a text right before it is laid out; the text itself stays as it was set.
class TextPreprocessor {
public:
    virtual ~TextPreprocessor() = default;
    virtual std::string PreprocessText(const std::string& text) = 0;
};

class UiText : public Graphic, public SizedContent {
    COMPONENT(UiText, Graphic);

public:
    UiText();
    ~UiText() override;

    LayoutField<std::string> text;
    LayoutField<std::shared_ptr<Font>> font; // none: the usual one
    LayoutField<float> size = 24;
    LayoutField<TextAlign> align = TextAlign::Left;
    LayoutField<TextVerticalAlign> verticalAlign = TextVerticalAlign::Middle;
    LayoutField<TextCase> letters = TextCase::AsWritten;
    LayoutField<bool> wraps = true;
    LayoutField<bool> shrinks = false; // down to half, where words don't fit, as in some languages
    LayoutField<bool> readsTags = true;
    LayoutField<float> characterSpacing = 0, lineSpacing = 0; // added, as shares of the size

    int visibleCharacters = -1; // in UTF-16 units; negative: all

    LayoutField<std::shared_ptr<TextPreprocessor>> preprocessor;

    std::shared_ptr<Font> UsedFont() const;

    // Told whenever any text of the peer has been laid out; then its letters may be edited.
    static Event<UiText&>& Changed();

    // As laid out for its present rectangle, whose bottom left is the origin.
    TextLayout& Letters();
    void ShowLetters(); // as they were edited
    void Rebuild();     // lays the text out now, whether or not something changed

    // Has all texts of the peer laid out anew, after a change of what they share: fonts, or the language.
    static void MarkAllDirty();

    Vector2 PreferredSize(float width) const override;
    void Fill(UiMesh& mesh) override;

protected:
    void OnEnable() override;
    void OnDisable() override { LayoutChanged(); }
    uint64_t Look() const override;

private:
    TextStyle Style() const;
    TextStyle FittingStyle(const std::string& shown, Vector2 box) const;
    uint64_t Wording() const; // of all that the layout depends on but the rectangle
    std::string Shown() const;
    void CountLetters(size_t count);

    TextLayout _layout;
    uint64_t _laidOut = 0;
    uint32_t _edits = 0;
    size_t _counted = 0; // letters

    struct Measured {
        uint64_t wording = 0;
        float width = 0;
        Vector2 size;
    };
    mutable Measured _measured[2]; // groups ask for two widths by turns
    mutable int _nextMeasured = 0;
};
