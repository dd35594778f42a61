#include "engine/objects/GameObject.h"

#include "engine/base/Log.h"
#include "engine/objects/Event.h"
#include "engine/objects/Peer.h"
#include "engine/objects/References.h"
#include "engine/objects/Time.h"

#include <cmath>
#include <doctest/doctest.h>
#include <fmt/ranges.h>

namespace {

// Records which hooks run, and in which order.
class Diary : public Component {
    COMPONENT(Diary, Component);

public:
    static std::vector<std::string> lines;
    std::string label = "a";
    Ref<Diary> friendly;
    bool fails = false;

protected:
    void Awake() override { Write("Awake"); }
    void OnEnable() override { Write("OnEnable"); }
    void Start() override { Write("Start"); }
    void Update() override {
        Write("Update");
        if (fails) friendly->label = "never";
    }
    void OnDisable() override { Write("OnDisable"); }
    void OnDestroy() override { Write("OnDestroy"); }

private:
    void Write(const char* hook) { lines.push_back(label + "." + hook); }
};
std::vector<std::string> Diary::lines;
COMPONENT_CLASS(Diary) { FIELDS(label, friendly, fails); }

class EarlyDiary : public Diary {
    COMPONENT(EarlyDiary, Diary);
};
COMPONENT_CLASS(EarlyDiary) { type.order = -100; }

struct Opener {
    virtual ~Opener() = default;
    virtual int Key() = 0;
};
class Lock : public Component, public Opener {
    COMPONENT(Lock, Component);
    int Key() override { return 7; }
};
COMPONENT_CLASS(Lock) { type.Requires<Diary>(); }

struct SmallWorld {
    Peer peer{{}};
    Peer::Scope scope{peer};
    SmallWorld() { Diary::lines.clear(); }
    std::string Lines() {
        std::string all = fmt::format("{}", fmt::join(Diary::lines, " "));
        Diary::lines.clear();
        return all;
    }
};
}

TEST_CASE("an object's hooks run in order throughout its life") {
    SmallWorld world;
    GameObject& object = GameObject::Create("thing");
    object.SetActive(false);
    auto& late = object.Add<Diary>();
    auto& early = object.Add<EarlyDiary>();
    early.label = "e";
    CHECK(world.Lines() == "");

    object.SetActive(true); // Awake waited for this; lower order numbers come first
    CHECK(world.Lines() == "e.Awake a.Awake e.OnEnable a.OnEnable");
    world.peer.Frame(0.02);
    CHECK(world.Lines() == "e.Start a.Start e.Update a.Update");

    late.SetEnabled(false);
    world.peer.Frame(0.02);
    CHECK(world.Lines() == "a.OnDisable e.Update");

    Ref<Diary> handle = early;
    Destroy(object);
    CHECK(!handle);
    CHECK(handle == nullptr);
    CHECK_THROWS_WITH((void)handle->label,
                      "a reference to a (anonymous namespace)::Diary is empty or its object was destroyed");
    CHECK(GameObject::Find<Diary>() == nullptr);
    CHECK(world.Lines() == ""); // OnDisable and OnDestroy follow at the end of the frame
    world.peer.Frame(0.02);
    CHECK(world.Lines() == "e.OnDisable e.OnDestroy a.OnDestroy");
}

TEST_CASE("a failing hook is logged and affects nothing else") {
    SmallWorld world;
    std::string log;
    LogListener listener([&](LogLevel, std::string_view text) { log += text; });
    auto& bad = GameObject::Create("bad").Add<Diary>();
    bad.fails = true;
    GameObject::Create("good").Add<Diary>().label = "b";
    world.peer.Frame(0.02);
    CHECK(world.Lines().ends_with("a.Update b.Update"));
    CHECK(log.find("Diary.Update on 'bad' failed: a reference") != log.npos);
}

TEST_CASE("a copy has the original's fields, and its references point into the copy") {
    SmallWorld world;
    GameObject& original = GameObject::Create("original");
    GameObject& child = GameObject::Create("child", &original.transform);
    GameObject& outside = GameObject::Create("outside");
    auto& diary = original.Add<Diary>();
    diary.label = "copied";
    diary.friendly = child.Add<Diary>();
    child.Get<Diary>()->friendly = outside.Add<Diary>();
    child.transform.SetLocalPosition({1, 2, 3});

    GameObject& copy = Instantiate(original, Vector3{10, 0, 0}, Quaternion::Euler(0, 90, 0));
    Diary* copied = copy.Get<Diary>();
    REQUIRE(copied->friendly);
    CHECK(copied->label == "copied");
    CHECK(&copied->friendly->gameObject == &copy.transform.Children()[0]->gameObject);
    CHECK(copied->friendly->friendly == outside.Get<Diary>());
    CHECK(Distance(copied->friendly->transform.Position(), {13, 2, -1}) < 1e-5f);
}

TEST_CASE("components are found by class, base class and interface, children depth-first") {
    SmallWorld world;
    GameObject& root = GameObject::Create("root");
    GameObject& a = GameObject::Create("a", &root.transform);
    GameObject& b = GameObject::Create("b", &a.transform);
    GameObject& c = GameObject::Create("c", &root.transform);
    b.Add<EarlyDiary>().label = "b";
    c.Add<Lock>(); // brings a Diary along
    c.Get<Diary>()->label = "c";

    CHECK(root.GetInChildren<Diary>()->label == "b");
    CHECK(root.GetAllInChildren<Diary>().size() == 2);
    CHECK(root.GetInChildren<Opener>()->Key() == 7);
    CHECK(b.GetInParents<Lock>() == nullptr);
    a.SetActive(false);
    CHECK(GameObject::Find<Diary>()->label == "c");
    CHECK(GameObject::Find<Diary>(true)->label == "b");
    Ref<Opener> opener = root.GetInChildren<Opener>();
    Destroy(c);
    CHECK(!opener);
}

TEST_CASE("with a new parent, an object keeps its pose in the world or its local one") {
    SmallWorld world;
    GameObject& parent = GameObject::Create("parent");
    parent.transform.SetPose({5, 0, 0}, Quaternion::Euler(0, 90, 0));
    parent.transform.SetLocalScale({2, 2, 2});
    Transform& child = GameObject::Create("child").transform;
    child.SetPosition({5, 0, 4});

    child.SetParent(&parent.transform);
    CHECK(Distance(child.Position(), {5, 0, 4}) < 1e-5f);
    CHECK(Distance(child.LocalPosition(), {-2, 0, 0}) < 1e-5f);
    CHECK(Distance(child.WorldScale(), {1, 1, 1}) < 1e-5f);
    CHECK(child.EulerAngles().y == doctest::Approx(0));

    child.SetParent(nullptr);
    child.SetLocalPosition({1, 0, 0});
    child.SetParent(&parent.transform, false);
    CHECK(Distance(child.Position(), {5, 0, -2}) < 1e-5f);
    parent.transform.SetPosition({0, 0, 0}); // children follow
    CHECK(Distance(child.Position(), {0, 0, -2}) < 1e-5f);
}

TEST_CASE("physics steps follow scaled time, and a long frame counts as a third of a second") {
    SmallWorld world;
    for (int i = 0; i < 100; ++i) world.peer.Frame(0.02);
    CHECK(Time::Fixed() == doctest::Approx(2.0));
    world.peer.Frame(5);
    CHECK(Time::Now() == doctest::Approx(2.0 + 1.0 / 3));
    CHECK(Time::Unscaled() == doctest::Approx(7.0));
    Time::SetScale(0);
    world.peer.Frame(0.1);
    CHECK(Time::Delta() == 0);
    CHECK(Time::Now() == doctest::Approx(2.0 + 1.0 / 3));
}

TEST_CASE("a peer asks before it quits, and says when it does; questions end with their owner") {
    SmallWorld world;
    std::string heard;
    auto& busy = GameObject::Create("busy").Add<Diary>();
    Peer::QuitAsked().Add(&busy, [&](bool& agreed) { agreed = false; });
    Peer::Quits().AddStatic(&heard, [&] { heard += "quits "; });
    CHECK(!Peer::Current().RequestQuit());
    CHECK(heard == "");
    DestroyNow(busy.gameObject);
    CHECK(Peer::Current().RequestQuit());
    CHECK(Peer::Current().RequestQuit());
    CHECK(heard == "quits ");
}

TEST_CASE("tagged objects are found anywhere, and inactive ones on request") {
    SmallWorld world;
    GameObject& parent = GameObject::Create("parent");
    for (int i = 0; i < 3; ++i) GameObject::Create("exit", i ? &parent.transform : nullptr).tag = "Exit";
    parent.SetActive(false);
    CHECK(GameObject::FindAllByTag("Exit").size() == 1);
    CHECK(GameObject::FindAllByTag("Exit", true).size() == 3);
    CHECK(GameObject::FindAllByTag("Entry", true).empty());
}

TEST_CASE("listeners run in order, can leave while running, and end with their owner") {
    SmallWorld world;
    Event<int> event;
    std::string heard;
    auto& owner = GameObject::Create("owner").Add<Diary>();
    event.AddStatic(&heard, [&](int value) { heard += fmt::format("a{} ", value); });
    event.Add(&owner, [&](int) {
        heard += "b ";
        event.Remove(&heard);
        event.AddStatic(&world, [&](int) { heard += "late "; });
    });
    event.Raise(1);
    CHECK(heard == "a1 b ");
    DestroyNow(owner.gameObject);
    event.Raise(2);
    CHECK(heard == "a1 b late ");
    CHECK(event.Count() == 1);
}

TEST_CASE("nothing can be put where it could never be found again, or get an infinite size") {
    SmallWorld world;
    Transform& thing = GameObject::Create("thing").transform;
    thing.SetPose({1, 2, 3}, {});
    for (float odd : {NAN, INFINITY, -1e30f, 2147483647.0f}) {
        CAPTURE(odd);
        thing.SetPosition({1, odd, 3});
        thing.SetPose({odd, 0, 0}, {odd, 0, 0, 1});
        thing.SetLocalScale({1, odd, 1});
        CHECK(thing.Position() == Vector3(1, 2, 3));
        CHECK(thing.LocalScale() == Vector3(1, 1, 1));
        CHECK(IsFinite(thing.Rotation()));
        CHECK(thing.Rotation().Forward().Length() == doctest::Approx(1));
    }
}
