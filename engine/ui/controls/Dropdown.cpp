#include "engine/ui/controls/Dropdown.h"

#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/controls/ScrollView.h"

#include <algorithm>

COMPONENT_CLASS(Dropdown) {
    FIELDS(label, list, item);
    PRIVATE_FIELDS(options, value);
}

void Dropdown::OnEnable() {
    Selectable::OnEnable();
    if (list) list->gameObject.SetActive(false);
    if (item) item->gameObject.SetActive(false);
    SetValue(_value);
}

void Dropdown::OnDisable() {
    Close();
    Selectable::OnDisable();
}

void Dropdown::SetOptions(std::vector<std::string> options) {
    Close();
    _options = std::move(options);
    SetValue(_value);
}

void Dropdown::SetValue(int value) {
    _value = Clamp(value, 0, std::max(int(_options.size()) - 1, 0));
    if (label) label->text = _options.empty() ? "" : _options[size_t(_value)];
}

void Dropdown::Open() {
    Canvas* canvas = rect.RootCanvas();
    if (IsOpen() || !list || !item || !canvas) return;

    // A press anywhere else only closes the list.
    constexpr int Above = 1000;
    GameObject& blocker = GameObject::Create("Blocker", &canvas->transform);
    auto& cover = blocker.Add<UiImage>();
    cover.color.a = 0;
    cover.rect.anchorMin = Vector2(0, 0), cover.rect.anchorMax = Vector2(1, 1), cover.rect.size = Vector2();
    blocker.Add<Canvas>().order = Above;
    auto& press = blocker.Add<Button>();
    press.navigation = Nowhere;
    press.clicked.Add(this, [this] { Close(); });
    _blocker = blocker;

    if (!list->gameObject.Get<Canvas>()) list->gameObject.Add<Canvas>();
    list->gameObject.Get<Canvas>()->order = Above + 1;
    list->gameObject.SetActive(true);
    for (size_t i = 0; i < _options.size(); ++i) {
        Button& row = Instantiate(*item, item->transform.Parent());
        row.gameObject.SetActive(true);
        if (auto* text = row.gameObject.GetInChildren<UiText>(true)) text->text = _options[i];
        if (Transform* mark = row.transform.FindChild("Mark")) mark->gameObject.SetActive(int(i) == _value);
        row.clicked.Add(this, [this, i] {
            Close();
            Select();
            SetValue(int(i));
            chosen.Raise(_value);
        });
        _items.push_back(row.gameObject);
    }
    PlaceList();
    if (Selectable* row = ChosenRow()) row->Select();
}

Selectable* Dropdown::ChosenRow() const {
    return _items.empty() ? nullptr : _items[size_t(_value)]->Get<Button>();
}

// As high as its rows need, but no higher than designed, and above the control if there is no room below.
void Dropdown::PlaceList() {
    if (_listHeight == 0) _listHeight = list->Size().y;
    auto* content = item->transform.Parent()->gameObject.Get<RectTransform>();
    auto* view = list->gameObject.GetInChildren<ScrollView>();
    float borders = view ? list->Size().y - view->Window().Size().y : 0;
    list->SetSize({list->Size().x, Min(_listHeight, content->Size().y + borders)});

    for (bool below : {true, false}) {
        float edge = below ? 0 : 1;
        list->anchorMin = Vector2(list->anchorMin->x, edge),
        list->anchorMax = Vector2(list->anchorMax->x, edge);
        list->pivot = Vector2(list->pivot->x, 1 - edge);
        list->SetAnchoredPosition({list->AnchoredPosition().x, below ? -4.0f : 4.0f});
        Vector3 corners[4];
        list->WorldCorners(corners);
        if (!below || list->ToScreen(corners[0]).y >= 0) break;
    }
    if (view && _options.size() > 1) view->SetPosition({0, 1 - float(_value) / float(_options.size() - 1)});
}

void Dropdown::Close() {
    if (!IsOpen()) return;
    Destroy(_blocker.Get());
    _blocker = nullptr;
    for (const auto& row : _items) Destroy(row.Get());
    _items.clear();
    if (list) list->gameObject.SetActive(false);
}

void Dropdown::OnPointerClick(PointerEvent& event) {
    if (event.button == PointerButton::Left && IsUsable()) Open();
}

void Dropdown::OnSubmit(SubmitEvent&) {
    if (IsUsable()) Open();
}

Dropdown* Dropdown::FindOpen() {
    for (Selectable* control : Selectable::All())
        if (auto* list = dynamic_cast<Dropdown*>(control); list && list->IsOpen()) return list;
    return nullptr;
}

void Dropdown::OnCancel(SubmitEvent&) {
    if (!IsOpen()) return;
    Close();
    Select();
}
