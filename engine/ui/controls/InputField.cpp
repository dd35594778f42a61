#include "engine/ui/controls/InputField.h"

#include "engine/data/Unicode.h"
#include "engine/input/Input.h"
#include "engine/objects/Time.h"

#include <algorithm>

COMPONENT_CLASS(InputField) {
    FIELDS(display, placeholder, characterLimit, caretColor, selectionColor);
    PRIVATE_FIELDS(text);
}

void InputField::Awake() {
    if (display) {
        display->readsTags = false, display->wraps = false;
        _textLeft = display->rect.AnchoredPosition().x;
    }
    Input::Current().textTyped.Add(this, [this](std::string_view typed) {
        Canvas* canvas = rect.RootCanvas();
        if (IsSelected() && IsUsable() && canvas && canvas->kind != Canvas::InWorld) Type(typed);
    });
}

void InputField::OnEnable() {
    Selectable::OnEnable();
    Show(_text);
}

// Text

void InputField::Show(std::string text) {
    _text = std::move(text);
    if (display) display->text = _text;
    if (placeholder) placeholder->SetActive(_text.empty());
    SetCaret(INT32_MAX);
}

void InputField::SetTextSilently(std::string text) { Show(std::move(text)); }

void InputField::SetText(std::string text) {
    if (text == _text) return;
    Show(std::move(text));
    changed.Raise(_text);
}

void InputField::Type(std::string_view typed) {
    std::u32string all = ToUtf32(_text), added = ToUtf32(typed);
    std::erase_if(added, [](char32_t c) { return c < ' ' || c == 0x7F; });
    auto first = size_t(std::min(_caret, _mark)), last = size_t(std::max(_caret, _mark));
    size_t kept = all.size() - (last - first);
    if (characterLimit > 0)
        added.resize(std::min(added.size(), size_t(characterLimit) - std::min(kept, size_t(characterLimit))));
    if (added.empty() && first == last) return;
    all.replace(first, last - first, added);
    SetText(ToUtf8(all));
    SetCaret(int(first + added.size()));
}

void InputField::SetCaret(int place) {
    _caret = _mark = Clamp(place, 0, int(ToUtf32(_text).size()));
    _caretSince = Time::Unscaled();
}

// Keys

bool InputField::Strikes(Key key) {
    Input& input = Input::Current();
    double now = Time::Unscaled();
    if (input.WasPressed(key)) {
        _heldKey = key, _nextStrike = now + 0.4;
        return true;
    }
    if (_heldKey != key || !input.IsHeld(key) || now < _nextStrike) return false;
    _nextStrike = now + 0.04;
    return true;
}

void InputField::ReadKeys() {
    Input& input = Input::Current();
    input.wantsText = true;
    bool marks = input.IsHeld(Key::LeftShift) || input.IsHeld(Key::RightShift);
    bool commands = input.IsHeld(Key::LeftCtrl) || input.IsHeld(Key::RightCtrl);
    int first = std::min(_caret, _mark), last = std::max(_caret, _mark);
    auto go = [&](int place) {
        int mark = _mark;
        SetCaret(place);
        if (marks) _mark = mark;
    };

    if (Strikes(Key::LeftArrow)) go(first != last && !marks ? first : _caret - 1);
    if (Strikes(Key::RightArrow)) go(first != last && !marks ? last : _caret + 1);
    if (Strikes(Key::Home)) go(0);
    if (Strikes(Key::End)) go(INT32_MAX);
    for (Key key : {Key::Backspace, Key::Delete})
        if (Strikes(key)) {
            if (_caret == _mark)
                _mark = Clamp(_caret + (key == Key::Delete ? 1 : -1), 0, int(ToUtf32(_text).size()));
            Type("");
        }
    if (commands) {
        std::u32string all = ToUtf32(_text);
        if (input.WasPressed(Key::A)) _mark = 0, _caret = int(all.size());
        bool cuts = input.WasPressed(Key::X);
        if ((cuts || input.WasPressed(Key::C)) && first != last) {
            input.clipboard = ToUtf8(all.substr(size_t(first), size_t(last - first)));
            if (cuts) Type("");
        }
        if (input.WasPressed(Key::V)) Type(input.clipboard);
    }
    if (input.WasPressed(Key::Enter) || input.WasPressed(Key::NumpadEnter)) submitted.Raise(_text);
}

void InputField::OnMove(MoveEvent& event) {
    // The arrow keys move the caret within the line.
    bool isKey = event.control && event.control->device.layout.Is("Keyboard");
    if (!isKey || ToVector(event.direction).x == 0) Selectable::OnMove(event);
}

void InputField::OnSelect(SelectEvent&) { SetCaret(INT32_MAX); }

void InputField::OnDeselect(SelectEvent&) {
    _mark = _caret;
    ended.Raise(_text);
}

// Pointers

float InputField::PenAt(int place) const {
    const auto& letters = display->Letters().characters;
    if (letters.empty()) return display->Letters().lines.at(0).left;
    return place < int(letters.size()) ? letters[size_t(place)].left : letters.back().right;
}

int InputField::CaretAt(const PointerEvent& event) const {
    std::optional<Vector2> point = display ? display->rect.FromScreen(event.position) : std::nullopt;
    if (!point) return _caret;
    float pen = point->x - display->rect.GetRect().x;
    int place = 0;
    for (const TextCharacter& letter : display->Letters().characters)
        if (pen > (letter.left + letter.right) / 2) ++place;
    return place;
}

void InputField::OnPointerDown(PointerEvent& event) {
    Selectable::OnPointerDown(event);
    if (event.button != PointerButton::Left || !IsUsable()) return;
    SetCaret(CaretAt(event));
    if (event.clicks > 1) _mark = 0, _caret = int(ToUtf32(_text).size());
}

void InputField::OnDrag(PointerEvent& event) {
    if (event.button == PointerButton::Left && IsPressed()) _caret = CaretAt(event);
}

// The caret

void InputField::Update() {
    Selectable::Update();
    if (IsSelected() && IsUsable()) ReadKeys();
    if (display) PlaceCaret();
}

void InputField::PlaceCaret() {
    bool isTyping = IsSelected();
    if (!_caretLine) {
        if (!isTyping) return;
        auto make = [&](const char* name, Color color) {
            auto& bar = GameObject::Create(name, &display->transform).Add<UiImage>();
            bar.color = color, bar.raycastTarget = false;
            bar.rect.anchorMin = bar.rect.anchorMax = bar.rect.pivot = Vector2();
            return Ref<UiImage>(bar);
        };
        _markBar = make("Mark", selectionColor);
        _caretLine = make("Caret", caretColor);
    }
    bool blinks = int((Time::Unscaled() - _caretSince) * 2) % 2 == 0;
    _caretLine->gameObject.SetActive(isTyping && blinks);
    _markBar->gameObject.SetActive(isTyping && _caret != _mark);
    if (!isTyping) return;

    const TextLine& line = display->Letters().lines.at(0);
    float bottom = line.baseline - line.descent, height = line.ascent + line.descent;
    float caret = PenAt(_caret), mark = PenAt(_mark), width = display->rect.Size().x;
    _caretLine->rect.SetAnchoredPosition({caret - 1, bottom});
    _caretLine->rect.size = Vector2(2, height);
    _markBar->rect.SetAnchoredPosition({Min(caret, mark), bottom});
    _markBar->rect.size = Vector2(Abs(caret - mark), height);

    _shift = Clamp(_shift, Max(caret - width, 0), Max(caret, 0));
    display->rect.SetAnchoredPosition({_textLeft - _shift, display->rect.AnchoredPosition().y});
}
