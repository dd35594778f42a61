// A text. Without a canvas among its object's parents, it is in the world on its own; its size and its
// rectangle are then in metres.
//
// Each character has a quad that code can move and colour:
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

// Rewrites a text right before it is laid out; the text itself stays as set.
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
    LayoutField<std::shared_ptr<Font>> font; // null: the usual one
    LayoutField<float> size = 24;
    LayoutField<TextAlign> align = TextAlign::Left;
    LayoutField<TextVerticalAlign> verticalAlign = TextVerticalAlign::Middle;
    LayoutField<TextCase> letters = TextCase::AsWritten;
    LayoutField<bool> wraps = true;
    LayoutField<bool> shrinks = false; // down to half its size if words don't fit, as in some languages
    LayoutField<bool> readsTags = true;
    LayoutField<float> characterSpacing = 0, lineSpacing = 0; // added, as shares of the size

    int visibleCharacters = -1; // in UTF-16 units; negative: all

    LayoutField<std::shared_ptr<TextPreprocessor>> preprocessor;

    std::shared_ptr<Font> UsedFont() const;

    // Raised whenever any of the peer's texts has been laid out; its letters can then be edited.
    static Event<UiText&>& Changed();

    // As laid out for its current rectangle, whose bottom left is the origin.
    TextLayout& Letters();
    void ShowLetters(); // as edited
    void Rebuild();     // lays the text out now, whether or not anything has changed

    // Has all of the peer's texts laid out again, after a change to something they share: fonts, or the
    // language.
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
    uint64_t Wording() const; // of everything that the layout depends on except the rectangle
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
    mutable Measured _measured[2]; // groups alternately ask for two widths
    mutable int _nextMeasured = 0;
};
