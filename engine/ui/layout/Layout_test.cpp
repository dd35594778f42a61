#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Screen.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/LayoutGroup.h"

#include <doctest/doctest.h>

namespace {

// A canvas of 1280 x 720 units and pixels.
struct LayoutPage {
    Peer peer{{}};
    Peer::Scope scope{peer};
    Canvas& canvas = GameObject::Create("Canvas").Add<Canvas>();

    RectTransform& Add(Transform& parent, Vector2 size = {100, 100}) {
        auto& element = GameObject::Create("Element", &parent).Add<RectTransform>();
        element.size = size;
        return element;
    }
    // Pixels from the bottom left.
    static Rect OnScreen(const RectTransform& element) {
        Vector3 corners[4];
        element.WorldCorners(corners);
        Vector3 size = corners[2] - corners[0];
        return {corners[0].x, corners[0].y, size.x, size.y};
    }
};

void CheckRect(Rect is, Rect wanted) {
    CAPTURE(fmt::format("{} {} {} {}", is.x, is.y, is.width, is.height));
    for (auto side : {&Rect::x, &Rect::y, &Rect::width, &Rect::height})
        CHECK(is.*side == doctest::Approx(wanted.*side).epsilon(1e-4));
}
}

TEST_CASE("anchors, pivot and position place an element in its parent") {
    LayoutPage page;
    struct Case {
        Vector2 anchorMin, anchorMax, pivot, position, size;
        Rect wanted;
    } cases[] = {
        {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, {10, 20}, {100, 50}, {600, 355, 100, 50}},
        {{0, 0}, {0, 0}, {0, 0}, {10, 20}, {100, 50}, {10, 20, 100, 50}},
        {{1, 1}, {1, 1}, {1, 1}, {-10, -20}, {100, 50}, {1170, 650, 100, 50}},
        {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {0, 0}, {0, 0, 1280, 720}},
        {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {-40, -20}, {20, 10, 1240, 700}},
        {{0, 0}, {1, 0}, {0.5f, 0}, {0, 5}, {0, 60}, {0, 5, 1280, 60}},
    };
    RectTransform& element = page.Add(page.canvas.transform);
    for (const Case& c : cases) {
        element.anchorMin = c.anchorMin, element.anchorMax = c.anchorMax, element.pivot = c.pivot;
        element.SetAnchoredPosition(c.position);
        element.size = c.size;
        CheckRect(LayoutPage::OnScreen(element), c.wanted);
        CHECK(element.AnchoredPosition() == c.position);
    }

    // A larger screen shows the same units larger.
    Screen::SetSize(2560, 1440);
    CheckRect(LayoutPage::OnScreen(element), {0, 10, 2560, 120});
    CHECK(element.Size() == Vector2(1280, 60));

    // Code can move the transform too, and change the anchors without moving the element.
    RectTransform& other = page.Add(page.canvas.transform, {400, 300});
    other.SetAnchoredPosition({30, 0});
    element.anchorMax = Vector2{0, 0};
    element.SetSize({30, 30});
    element.transform.SetPosition({100, 200, 0});
    CHECK(element.AnchoredPosition() == Vector2(50, 100));
    element.transform.SetParent(&other.transform);
    CheckRect(LayoutPage::OnScreen(element), {70, 200, 60, 60});
    other.SetAnchoredPosition({40, 0});
    CheckRect(LayoutPage::OnScreen(element), {90, 200, 60, 60});
}

TEST_CASE("a moved element is there at once, without a new layout, and stays there in the next one") {
    LayoutPage page;
    RectTransform &box = page.Add(page.canvas.transform, {400, 300}),
                  &other = page.Add(page.canvas.transform, {200, 100}), &element = page.Add(box.transform);
    element.anchorMin = element.anchorMax = Vector2(1, 1);
    CheckRect(LayoutPage::OnScreen(element), {790, 460, 100, 100});
    element.SetAnchoredPosition({-30, -20});
    CHECK(element.transform.LocalPosition() == Vector3(170, 130, 0));
    LayoutChanged();
    CheckRect(LayoutPage::OnScreen(element), {760, 440, 100, 100});

    // What else changes in the same frame still counts.
    box.size = Vector2(500, 300);
    element.SetAnchoredPosition({-10, 0});
    CheckRect(LayoutPage::OnScreen(element), {830, 460, 100, 100});
    element.transform.SetParent(&other.transform, false);
    element.SetAnchoredPosition({5, 0});
    CheckRect(LayoutPage::OnScreen(element), {695, 360, 100, 100});
    element.SetAnchoredPosition({-5, 0});
    other.gameObject.Add<RowLayout>().stretches = false;
    CheckRect(LayoutPage::OnScreen(element), {540, 310, 100, 100});
}

TEST_CASE("rows, columns and grids place their active child elements") {
    LayoutPage page;
    RectTransform& box = page.Add(page.canvas.transform, {300, 200});
    box.anchorMin = box.anchorMax = box.pivot = Vector2();
    auto& row = box.gameObject.Add<RowLayout>();
    row.padding = Vector4(10, 5, 10, 5);
    row.spacing = Vector2(4, 6);
    RectTransform &a = page.Add(box.transform, {50, 20}), &b = page.Add(box.transform, {60, 30}),
                  &c = page.Add(box.transform, {70, 40});

    CheckRect(LayoutPage::OnScreen(b), {64, 5, 60, 190});
    row.stretches = false;
    CheckRect(LayoutPage::OnScreen(b), {64, 165, 60, 30}); // at the top
    row.alignment = Corner::LowerRight;
    CheckRect(LayoutPage::OnScreen(c), {220, 5, 70, 40});
    b.gameObject.Add<LayoutElement>().grow = 1;
    CheckRect(LayoutPage::OnScreen(b), {64, 5, 152, 30});
    c.SetSize({230, 40}); // too wide for all three to fit
    CheckRect(LayoutPage::OnScreen(a), {10, 5, 40, 20});
    a.gameObject.Add<LayoutElement>().keepsWidth = true;
    CheckRect(LayoutPage::OnScreen(a), {10, 5, 50, 20});
    c.SetSize({70, 40});
    a.gameObject.SetActive(false);
    CheckRect(LayoutPage::OnScreen(b), {10, 5, 206, 30});
    a.gameObject.SetActive(true);

    // An element that is shaken stays where code puts it, until the group has another place for it.
    Vector2 rest = c.AnchoredPosition();
    c.SetAnchoredPosition(rest + Vector2(5, 0));
    LayoutChanged();
    CHECK(c.AnchoredPosition() == rest + Vector2(5, 0));
    c.SetAnchoredPosition(rest);
    CHECK(c.AnchoredPosition() == rest);
    c.SetAnchoredPosition(rest + Vector2(5, 0));

    a.transform.SetSiblingIndex(2);
    CHECK(c.AnchoredPosition().x < rest.x);
    CheckRect(LayoutPage::OnScreen(a), {240, 5, 50, 20});
    a.gameObject.Get<LayoutElement>()->ignoreLayout = true;
    a.SetAnchoredPosition({});
    CheckRect(LayoutPage::OnScreen(a), {125, 90, 50, 20});

    row.vertical = true, row.alignment = Corner::UpperLeft;
    CheckRect(LayoutPage::OnScreen(c), {10, 5, 70, 40}); // below the one that grows
    box.gameObject.Add<ContentFitter>().fitsWidth = true;
    CheckRect(LayoutPage::OnScreen(box), {0, 0, 90, 86});

    RectTransform& board = page.Add(page.canvas.transform, {110, 0});
    board.anchorMin = board.anchorMax = Vector2();
    board.pivot = Vector2(0, 1);
    auto& grid = board.gameObject.Add<GridLayout>();
    grid.cellSize = Vector2(30, 20), grid.spacing = Vector2(10, 5);
    board.gameObject.Add<ContentFitter>();
    std::vector<RectTransform*> cells;
    for (int i = 0; i < 5; ++i) cells.push_back(&page.Add(board.transform));
    CheckRect(LayoutPage::OnScreen(*cells[4]), {40, -45, 30, 20}); // three fit
    grid.columns = 2;
    CheckRect(LayoutPage::OnScreen(*cells[4]), {0, -70, 30, 20});
    CHECK(board.Size() == Vector2(110, 70));
}

TEST_CASE("a text is as high as its lines need") {
    LayoutPage page;
    RectTransform& box = page.Add(page.canvas.transform, {200, 0});
    box.gameObject.Add<ContentFitter>();
    auto& text = box.gameObject.Add<UiText>();
    text.size = 20, text.text = "egg";
    float line = box.Size().y;
    CHECK(line > 20);
    text.text = "The night crew heals the egg while everybody sleeps.";
    CHECK(box.Size().y > 2.5f * line);
    CHECK(text.Letters().lines.size() == 3);
    struct Shorter : TextPreprocessor {
        std::string PreprocessText(const std::string& text) override { return text.substr(4, 5); }
    };
    text.preprocessor = std::make_shared<Shorter>();
    CHECK(box.Size().y == line);
    CHECK(text.text->starts_with("The night"));
}

TEST_CASE("a text that has been measured for one width needs as much room in others as a new one") {
    LayoutPage page;
    auto make = [&] {
        auto& text = page.Add(page.canvas.transform).gameObject.Add<UiText>();
        text.text = "The night crew heals the egg. <align=right>夜の間に卵は治ります。</align>";
        return std::ref(text);
    };
    UiText& known = make();
    for (float width = 900; width > 5; width *= 0.98f) {
        CAPTURE(width);
        Vector2 size = known.PreferredSize(width);
        CHECK(size == make().get().PreferredSize(width));
        CHECK(known.PreferredSize(size.x) == size);
    }
}

TEST_CASE("a text can shrink to fit its rectangle, but only down to half its size") {
    LayoutPage page;
    RectTransform& box = page.Add(page.canvas.transform, {200, 30});
    auto& text = box.gameObject.Add<UiText>();
    text.size = 20, text.text = "Not for everybody", text.wraps = false;
    float wide = text.Letters().size.x;
    box.size = Vector2(wide * 0.7f, 30);
    CHECK(text.Letters().size.x == wide);
    text.shrinks = true;
    CHECK(text.Letters().size.x < wide * 0.71f);
    CHECK(text.Letters().size.x > wide * 0.6f);
    box.size = Vector2(wide * 0.1f, 30);
    CHECK(text.Letters().size.x >= wide / 2);
    box.size = Vector2(wide * 2, 30);
    CHECK(text.Letters().size.x == wide);
    text.wraps = true;
    box.size = Vector2(wide * 0.7f, 30); // two lines are too high
    CHECK(text.Letters().lines.size() == 1);
}
