// The demo menu, used the way players do.
#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/controls/Dropdown.h"
#include "engine/ui/controls/InputField.h"
#include "engine/ui/controls/ScrollView.h"
#include "engine/ui/controls/Slider.h"
#include "engine/ui/controls/Toggle.h"
#include "engine/ui/events/InputModule.h"

#include <doctest/doctest.h>

namespace {

struct Menu {
    Peer peer{{}};
    Peer::Scope scope{peer};
    std::string errors;
    LogListener listener{[this](LogLevel level, std::string_view line) {
        if (level >= LogLevel::Warning) errors += std::string(line) + "\n";
    }};
    InputDevice& mouse = Input::Current().Add("Mouse");
    InputDevice& keyboard = Input::Current().Add("Keyboard");
    InputDevice& pad = Input::Current().Add("DualSenseGamepad");
    std::string clicks;

    Menu() {
        Scenes::Load("Demos/Menu");
        for (Button* button : GameObject::FindAll<Button>())
            button->clicked.Add(button, [this, button] { clicks += button->gameObject.name + ". "; });
        Frame();
    }
    ~Menu() { CHECK(errors == ""); }

    void Frame(int count = 1) {
        for (int i = 0; i < count; ++i) peer.Frame(0.02);
    }
    template <class T>
    T& Get(const char* name) {
        return *GameObject::FindByName(name)->GetInChildren<T>();
    }
    static Vector2 Center(const Component& component) {
        auto* rect = component.gameObject.Get<RectTransform>();
        Rect r = rect->GetRect();
        return rect->ToScreen(rect->transform.ToWorldPoint({r.Center().x, r.Center().y, 0}));
    }
    void Point(Vector2 pixel) {
        mouse.Set("position", pixel);
        Frame();
    }
    void Hold(bool down) {
        mouse.Set("leftButton", down);
        Frame();
    }
    void Click(const Component& target) { Point(Center(target)), Hold(true), Hold(false); }
    void Strike(Key key) {
        keyboard.Set(key, true), Frame();
        keyboard.Set(key, false), Frame();
    }
    void Press(const char* button) {
        pad.Set(button, 1), Frame();
        pad.Set(button, 0), Frame();
    }
    std::string Selected() {
        GameObject* selected = EventSystem::Current()->Selected();
        return selected ? selected->name : "";
    }
};
}

TEST_CASE("a menu works with the mouse, the keyboard, a gamepad and a finger") {
    Menu menu;
    CHECK(menu.Selected() == "Continue");
    InputDevice& touch = Input::Current().Add("Touchscreen");
    touch.Set("position", Menu::Center(menu.Get<Button>("Quit"))), touch.Set("press", 1), menu.Frame();
    touch.Set("press", 0), menu.Frame();
    CHECK(menu.clicks == "Quit. ");
    CHECK(!menu.Get<Button>("Quit").IsHighlighted());
    menu.clicks.clear();
    menu.Click(menu.Get<Button>("New shift"));
    CHECK(menu.clicks == "New shift. ");

    // A click must end where it started.
    menu.Point(Menu::Center(menu.Get<Button>("Quit"))), menu.Hold(true);
    CHECK(menu.Get<Button>("Quit").IsPressed());
    menu.Point(Menu::Center(menu.Get<Button>("Continue"))), menu.Hold(false);
    CHECK(menu.clicks == "New shift. ");

    menu.clicks.clear();
    menu.Strike(Key::UpArrow), menu.Strike(Key::Enter);
    menu.Press("dpad/up"), menu.Press("buttonSouth");
    CHECK(menu.clicks == "Join a crew. New shift. ");
    CHECK(EventSystem::Current()->Module()->submit->ActiveControl()->device.layout.Is("Gamepad"));

    // A held direction repeats after a while, and not because a thumb trembles.
    menu.Press("dpad/up");
    for (float tilt : {-0.54f, -0.51f, -0.54f, -1.0f}) menu.pad.Set("leftStick", {0, tilt}), menu.Frame();
    CHECK(menu.Selected() == "New shift");
    menu.Frame(25);
    CHECK(menu.Selected() == "Quit");
    menu.pad.Set("leftStick", {0, 0});

    // Taps that begin and end between two frames count, too.
    menu.Frame();
    for (const char* next : {"Join a crew", "New shift"}) {
        menu.pad.Set("dpad/up", 1), menu.pad.Set("dpad/up", 0);
        menu.Frame();
        CHECK(menu.Selected() == next);
    }

    // A worn stick doesn't come back all the way when it is let go. Each push is one step all the same.
    menu.Press("dpad/up");
    for (const char* next : {"New shift", "Join a crew"}) {
        menu.pad.Set("leftStick", {0, -1}), menu.Frame(15);
        menu.pad.Set("leftStick", {0, -0.46f}), menu.Frame(60);
        CHECK(menu.Selected() == next);
    }
    menu.pad.Set("leftStick", {0, 0}), menu.Frame();

    // Quick pushes count, too, even if they aren't quite straight.
    for (const char* next : {"New shift", "Continue"}) {
        for (Vector2 way : {Vector2(0.36f, 0.45f), {0.6f, 0.75f}, {0, 0}})
            menu.pad.Set("leftStick", way), menu.Frame();
        CHECK(menu.Selected() == next);
    }
    menu.Press("dpad/down");

    // There is another column to the right, where the slider takes the direction.
    menu.Press("dpad/up"), menu.Press("dpad/right");
    CHECK(menu.Selected() == "Dropdown");
    menu.Press("dpad/up");
    menu.Press("buttonSouth");
    CHECK(!menu.Get<Toggle>("Toggle").IsOn());
    menu.Press("dpad/up"), menu.Press("dpad/left");
    CHECK(menu.Get<Slider>("Slider").Value() == doctest::Approx(0.6));

    EventSystem::Current()->sendsNavigation = false;
    menu.Press("dpad/down");
    CHECK(menu.Selected() == "Slider");
    menu.Click(menu.Get<Button>("Quit"));
    EventSystem::Current()->Module()->SetEnabled(false);
    menu.clicks.clear();
    menu.Click(menu.Get<Button>("Continue"));
    CHECK(menu.clicks == "");
}

TEST_CASE("an element that can't be used loses its selection and takes no clicks") {
    Menu menu;
    auto& button = menu.Get<Button>("Continue");
    auto& group = GameObject::FindByName("Buttons")->Add<CanvasGroup>();
    group.interactable = false;
    menu.Frame();
    CHECK(menu.Selected() == "");
    menu.Click(button);
    CHECK(menu.clicks == "");

    group.interactable = true;
    button.Select();
    button.SetInteractable(false);
    CHECK(menu.Selected() == "");

    // A cover takes clicks meant for the elements under it, unless its group lets pointers through.
    auto& cover = GameObject::Create("Cover", &GameObject::FindByName("Menu")->transform).Add<UiImage>();
    cover.rect.anchorMin = Vector2(0, 0), cover.rect.anchorMax = Vector2(1, 1);
    menu.Click(menu.Get<Button>("Quit"));
    CHECK(menu.clicks == "");
    cover.gameObject.Add<CanvasGroup>().blocksRaycasts = false;
    menu.Click(menu.Get<Button>("Quit"));
    CHECK(menu.clicks == "Quit. ");
}

TEST_CASE("a slider follows the pointer and reports when it is let go") {
    Menu menu;
    auto& slider = menu.Get<Slider>("Slider");
    std::string told;
    slider.changed.Add(&slider, [&](float value) { told += fmt::format("{:.2f} ", value); });
    slider.released.Add(&slider, [&] { told += "released "; });
    Vector2 middle = Menu::Center(slider);
    menu.Point(middle), menu.Hold(true);
    menu.Point(middle + Vector2(23.8f, 100));
    menu.Point(middle + Vector2(1000, 0));
    menu.Hold(false);
    CHECK(told == "0.50 0.60 1.00 released ");
    slider.SetValueSilently(0.25f);
    slider.SetRange(0, 10, true);
    slider.SetValue(4.4f);
    CHECK(slider.Value() == 4);
    CHECK(told == "0.50 0.60 1.00 released 0.00 4.00 ");
}

TEST_CASE("a list opens over everything, and a press elsewhere closes it") {
    Menu menu;
    auto& language = menu.Get<Dropdown>("Dropdown");
    int chosen = -1;
    language.chosen.Add(&language, [&](int value) { chosen = value; });
    menu.Click(language);
    REQUIRE(language.IsOpen());
    menu.Click(menu.Get<Toggle>("Toggle"));
    CHECK(!language.IsOpen());
    CHECK(menu.Get<Toggle>("Toggle").IsOn()); // as before

    menu.Click(language);
    auto rows = language.list->gameObject.GetAllInChildren<Button>();
    REQUIRE(rows.size() == 8);
    menu.Click(*rows[2]);
    CHECK(chosen == 2);
    CHECK(*language.label->text == "Русский");

    // The same with a gamepad.
    menu.Press("buttonSouth"), menu.Press("dpad/down"), menu.Press("buttonSouth");
    CHECK(chosen == 3);
    menu.Press("buttonSouth"), menu.Press("dpad/down"), menu.Press("buttonEast");
    CHECK(!language.IsOpen());
    CHECK(menu.Selected() == "Dropdown");
    CHECK(chosen == 3);
}

TEST_CASE("a text field can be typed into, corrected and selected") {
    Menu menu;
    auto& field = menu.Get<InputField>("InputField");
    std::string submitted;
    field.submitted.Add(&field, [&](const std::string& text) { submitted = text; });
    Input::Current().Type("x"); // nobody is listening yet
    menu.Click(field);
    Input::Current().Type("Ödä"), menu.Frame();
    CHECK(field.Text() == "Ödä");
    CHECK(!field.placeholder->IsActive());
    menu.Strike(Key::Backspace), menu.Strike(Key::LeftArrow);
    Input::Current().Type("l"), menu.Frame();
    CHECK(field.Text() == "Öld");
    menu.Strike(Key::Space); // the character arrives as typed text
    CHECK(field.Text() == "Öld");
    menu.Strike(Key::Enter);
    CHECK(submitted == "Öld");

    menu.keyboard.Set(Key::LeftCtrl, true);
    menu.Strike(Key::A), menu.Strike(Key::X);
    CHECK(field.Text() == "");
    menu.Strike(Key::V), menu.Strike(Key::V);
    menu.keyboard.Set(Key::LeftCtrl, false);
    CHECK(field.Text() == "ÖldÖld");
    Input::Current().Type("a name that is much too long"), menu.Frame();
    CHECK(field.Text() == "ÖldÖlda name that is muc");
    menu.Click(field);
    Input::Current().Type("!"), menu.Frame();
    CHECK(field.Text().size() > 1);
    menu.Frame(20);
    menu.Click(field), menu.Click(field); // a double click selects it all
    Input::Current().Type("Ada"), menu.Frame();
    CHECK(field.Text() == "Ada");
    menu.Strike(Key::DownArrow);
    CHECK(!field.IsSelected());
}

TEST_CASE("contents that are too long can be scrolled by wheel, bar and drag") {
    Menu menu;
    auto& crew = menu.Get<ScrollView>("Crew");
    Vector2 middle = Menu::Center(crew);
    CHECK(crew.Position().y == 1);
    menu.Point(middle);
    menu.mouse.Set("scroll", {0, -1}), menu.Frame();
    float hidden = crew.content->Size().y - crew.Window().Size().y;
    CHECK(crew.Position().y == doctest::Approx(1 - 60 / hidden));
    menu.mouse.Set("scroll", {0, -9}), menu.Frame();
    CHECK(crew.Position().y == 0);
    crew.SetPosition({0, 1});

    menu.Hold(true), menu.Point(middle + Vector2(0, 30)), menu.Hold(false);
    CHECK(crew.Position().y < 1 - 29 / hidden);
    menu.Frame(200);
    CHECK(crew.velocity == Vector2());
}
