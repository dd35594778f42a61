#include "engine/input/Input.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Screen.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/events/EventSystem.h"

#include <doctest/doctest.h>

namespace {

std::string s_heard;

// Records everything that reaches its object.
class Recorder : public Component,
                 public PointerEnterHandler,
                 public PointerExitHandler,
                 public PointerDownHandler,
                 public PointerClickHandler,
                 public DropHandler {
    COMPONENT(Recorder, Component);

public:
    void Note(const char* what) { s_heard += gameObject.name + " " + what + ", "; }
    void OnPointerEnter(PointerEvent&) override { Note("enter"); }
    void OnPointerExit(PointerEvent&) override { Note("exit"); }
    void OnPointerDown(PointerEvent&) override { Note("down"); }
    void OnPointerClick(PointerEvent& event) override {
        Note(event.button == PointerButton::Right ? "right click"
             : event.clicks > 1                   ? "double click"
                                                  : "click");
    }
    void OnDrop(PointerEvent& event) override { Note(("drop of " + event.dragged->name).c_str()); }
};
COMPONENT_CLASS(Recorder) {}

class Draggable : public Component, public BeginDragHandler, public DragHandler, public EndDragHandler {
    COMPONENT(Draggable, Component);

public:
    void OnBeginDrag(PointerEvent&) override { s_heard += "begin, "; }
    void OnDrag(PointerEvent& event) override { s_heard += fmt::format("by {}, ", event.delta.x); }
    void OnEndDrag(PointerEvent&) override { s_heard += "end, "; }
};
COMPONENT_CLASS(Draggable) {}

struct Desktop {
    Peer peer{{}};
    Peer::Scope scope{peer};
    EventSystem& system = GameObject::Create("Events").Add<EventSystem>();
    InputDevice& mouse = Input::Current().Add("Mouse");
    Canvas& canvas = GameObject::Create("Canvas").Add<Canvas>();

    Desktop() { canvas.gameObject.Add<GraphicRaycaster>(); }

    UiImage& Add(const char* name, Rect r, Transform* parent = nullptr) {
        auto& image = GameObject::Create(name, parent ? parent : &canvas.transform).Add<UiImage>();
        image.rect.anchorMin = image.rect.anchorMax = image.rect.pivot = Vector2();
        image.rect.SetAnchoredPosition({r.x, r.y});
        image.rect.size = r.Size();
        return image;
    }
    // The events while the pointer moves there.
    std::string Go(float x, float y) {
        s_heard.clear();
        mouse.Set("position", {x, y});
        peer.Frame(0.02);
        return s_heard;
    }
    std::string Button(const char* button, bool down) {
        s_heard.clear();
        mouse.Set(button, down);
        peer.Frame(0.02);
        return s_heard;
    }
};
}

TEST_CASE("pointer events go to the front-most element and up to the nearest one that handles them") {
    Desktop page;
    auto& desk = page.Add("desk", {100, 100, 400, 300});
    auto& paper = page.Add("paper", {50, 50, 100, 100}, &desk.transform);
    auto& stamp = page.Add("stamp", {10, 10, 20, 20}, &paper.transform);
    desk.gameObject.Add<Recorder>(), paper.gameObject.Add<Recorder>();

    CHECK(page.Go(110, 110) == "desk enter, ");
    CHECK(page.Go(165, 165) == "paper enter, "); // over the stamp, which handles nothing itself
    CHECK(page.Button("leftButton", true) == "paper down, ");
    CHECK(page.Button("leftButton", false) == "paper click, ");
    page.Button("leftButton", true);
    CHECK(page.Button("leftButton", false) == "paper double click, ");
    page.Button("rightButton", true);
    CHECK(page.Button("rightButton", false) == "paper right click, ");
    stamp.raycastTarget = paper.raycastTarget = false;
    CHECK(page.Go(166, 165) == "paper exit, ");
    CHECK(page.Go(0, 0) == "desk exit, ");

    // A locked cursor turns the view instead.
    page.Go(110, 110);
    Input::Current().cursorLock = CursorLock::Locked;
    CHECK(page.Go(120, 110) == "desk exit, ");
    CHECK(page.Button("leftButton", true) == "");
}

TEST_CASE("a drag begins after a few pixels, and whatever is under its end gets the drop") {
    Desktop page;
    auto& card = page.Add("card", {100, 100, 50, 50});
    page.Add("slot", {300, 100, 50, 50}).gameObject.Add<Recorder>();
    card.gameObject.Add<Draggable>(), card.gameObject.Add<Recorder>();
    page.Go(110, 110), page.Button("leftButton", true);
    CHECK(page.Go(113, 110) == "");
    CHECK(page.Go(120, 110) == "begin, by 7, ");
    CHECK(page.Go(310, 110) == "card exit, slot enter, by 190, ");
    CHECK(page.Button("leftButton", false) == "slot drop of card, end, ");
}

TEST_CASE("a canvas in the world is pointed at through its camera") {
    Desktop page;
    Camera& camera = GameObject::Create("Camera").Add<Camera>();
    Canvas& desk = GameObject::Create("Screen").Add<Canvas>();
    auto& raycaster = desk.gameObject.Add<GraphicRaycaster>();
    desk.kind = Canvas::InWorld;
    desk.gameObject.Get<RectTransform>()->size = Vector2(400, 300);
    desk.transform.SetPose({1, 0, 5}, Quaternion::Euler(0, 30, 0));
    desk.transform.SetLocalScale({0.01f, 0.01f, 0.01f});
    auto& key = page.Add("key", {300, 200, 40, 40}, &desk.transform);
    auto& behind = page.Add("behind", {300, 200, 40, 40}, &desk.transform);
    behind.transform.SetSiblingIndex(0);

    Vector3 corners[4];
    key.rect.WorldCorners(corners);
    Vector3 pixel = camera.WorldToScreen((corners[0] + corners[2]) * 0.5f);
    std::vector<UiHit> hits;
    raycaster.Raycast({pixel.x, pixel.y}, hits);
    CHECK(hits.empty()); // it has no camera yet
    desk.camera = camera;
    raycaster.Raycast({pixel.x, pixel.y}, hits);
    REQUIRE(hits.size() == 2);
    CHECK(hits[0].object == &key.gameObject);
    CHECK(Distance(hits[0].point, (corners[0] + corners[2]) * 0.5f) < 0.01f);
    CHECK(key.rect.FromScreen({pixel.x, pixel.y})->x == doctest::Approx(20).epsilon(0.01));

    // Elements on the screen come first.
    page.Add("hud", {0, 0, 1280, 720});
    hits.clear();
    page.system.RaycastAll({pixel.x, pixel.y}, hits);
    REQUIRE(hits.size() == 3);
    CHECK(hits[0].object->name == "hud");
}
