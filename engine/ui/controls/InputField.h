// A line of text that the player types. It takes the keys while it is selected.
//
// On a canvas in the world, the code that points also types, with SetText; the field itself then only handles
// keys such as Backspace.
#pragma once

#include "engine/input/Key.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Selectable.h"

class InputField : public Selectable,
                   public PointerClickHandler,
                   public InitializeDragHandler,
                   public DragHandler,
                   public SubmitHandler {
    COMPONENT(InputField, Selectable);

public:
    Ref<UiText> display;
    Ref<GameObject> placeholder; // shown while the field is empty
    int characterLimit = 0;      // 0: unlimited
    Color caretColor{0.9f, 0.9f, 0.9f}, selectionColor{0.2f, 0.45f, 0.9f, 0.4f};

    Event<const std::string&> changed;
    Event<const std::string&> submitted; // with Enter
    Event<const std::string&> ended;     // it is no longer selected

    const std::string& Text() const { return _text; }
    void SetText(std::string text);         // moves the caret to the end
    void SetTextSilently(std::string text); // raises no event
    int Caret() const { return _caret; }    // the index of the character after it
    void SetCaret(int place);

    void OnPointerDown(PointerEvent& event) override;
    void OnPointerClick(PointerEvent&) override {}
    void OnInitializeDrag(PointerEvent& event) override { event.hasDragThreshold = false; }
    void OnDrag(PointerEvent& event) override;
    void OnSelect(SelectEvent& event) override;
    void OnDeselect(SelectEvent& event) override;
    void OnMove(MoveEvent& event) override;
    void OnSubmit(SubmitEvent&) override {}

protected:
    void Awake() override;
    void OnEnable() override;
    void Update() override;

private:
    void Type(std::string_view text); // replaces the selection
    void Show(std::string text);
    void ReadKeys();
    bool Strikes(Key key); // true when it goes down, and then repeatedly while it is held
    int CaretAt(const PointerEvent& event) const;
    float PenAt(int place) const;
    void PlaceCaret();

    std::string _text;
    int _caret = 0, _mark = 0; // the text between them is selected
    Ref<UiImage> _caretLine, _markBar;
    double _caretSince = 0; // when it started to blink
    Key _heldKey = Key::None;
    double _nextStrike = 0;
    float _textLeft = 0, _shift = 0; // long texts move to the left
};
