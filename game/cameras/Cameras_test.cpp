/*
 * Checks when the wall draws its feeds, what arrives on the screens and how the screens are dealt.
 * Office builds the scene and notes the name of each feed camera as its rendering begins, so that
 * a test can count pictures over a number of frames. Moving or turning the eye switches the wall
 * on and off. The cases end early where graphics can't be opened.
 */
#include "engine/physics/BoxCollider.h"
#include "engine/render/Screen.h"
#include "engine/render/Testing.h"
#include "game/cameras/CctvFeed.h"
#include "game/cameras/CctvWall.h"
#include "game/services/TimelapseRender.h"

#include <map>
#include <set>

namespace {

// An office with a wall of screens in front of the player's eye, and feeds elsewhere. Each frame takes 20 ms.
struct Office : Studio {
    CctvWall* wall = nullptr;
    std::vector<CctvFeed*> feeds;
    std::vector<std::string> drawn; // the feeds' names
    std::string warnings;
    LogListener listener{[this](LogLevel, std::string_view line) { warnings += std::string(line) + "\n"; }};

    Office(int feedCount, int screenCount) {
        Screen::SetSize(64, 48);
        camera.gameObject.tag = "MainCamera";
        camera.SetEnabled(true);
        for (int i = 0; i < feedCount; ++i) {
            GameObject& object = GameObject::Create(fmt::format("feed {}", i));
            // Mixes the positions, so that the order of creation isn't the order along x: five
            // feeds stand at 0, 6, 12, 3 and 9.
            object.transform.SetPosition({float(i * 7 % feedCount) * 3, 0, 100});
            object.Add<Camera>().SetEnabled(false);
            // The bits of the number choose the colour, so up to eight feeds can be told apart:
            // feed 3 is red and green.
            object.Get<Camera>()->background = Color(float(i % 2), float(i / 2 % 2), float(i / 4 % 2));
            feeds.push_back(&object.Add<CctvFeed>());
        }
        GameObject& object = GameObject::Create("Wall");
        // The wall complains about a missing area or screens when it awakes, so it is activated
        // only once it has them.
        object.SetActive(false);
        wall = &object.Add<CctvWall>();
        wall->officeArea = &GameObject::Create("Area").Add<BoxCollider>();
        // Rows of four, one unit apart.
        for (int i = 0; i < screenCount; ++i)
            wall->screens.push_back(&Put(R"({"box": [0.8, 0.6, 0.1]})",
                                         {float(i % 4) - 1.5f, float(i / 4) - 1, 5},
                                         R"({"shader": "Unlit"})"));
        object.SetActive(true);
        TimelapseRender::Begun().AddStatic(this,
                                           [this](Camera& eye) { drawn.push_back(eye.gameObject.name); });
    }
    // The callback holds this office, so it must go before the office does.
    ~Office() { TimelapseRender::Begun().Remove(this); }

    size_t PicturesIn(int frames) {
        drawn.clear();
        for (int i = 0; i < frames; ++i) peer.Frame(0.02);
        return drawn.size();
    }
    // The screens as rows of feed numbers.
    std::string Layout() {
        // A dash stays for a screen without a feed; the others get a letter, 'a' for the first
        // feed.
        std::string layout(wall->screens.size(), '-');
        for (size_t feed = 0; feed < feeds.size(); ++feed)
            for (const Ref<Renderer>& screen : feeds[feed]->screens)
                for (size_t i = 0; i < layout.size(); ++i)
                    if (wall->screens[i] == screen) layout[i] = char('a' + feed);
        return layout;
    }
};
}

TEST_CASE("the wall shows every feed to players looking at it from the office, and otherwise costs nothing") {
    Office office(5, 12);
    if (!office.Open()) return;
    office.camera.target = nullptr;

    office.camera.transform.SetPosition({0, 0, -3});
    CHECK(office.PicturesIn(100) == 0);
    CHECK(office.wall->feeds.empty());

    // At first a picture every eighth of a second, each from another feed.
    office.camera.transform.SetPosition({});
    // At 20 ms a frame, an eighth of a second is reached in the 7th, so five pictures take about
    // 35 frames. The next would need another half second, beyond frame 45.
    CHECK(office.PicturesIn(45) == 5);
    CHECK(std::set(office.drawn.begin(), office.drawn.end()).size() == 5);
    for (const CctvFeed* feed : office.feeds) {
        Image picture = feed->Target()->Read();
        Color back = feed->GetCamera().background;
        // The middle of a picture of 160 by 120. The feed sees only its background there, so each
        // channel is either on or off.
        CHECK((picture.At(80, 60)[0] > 127) == (back.r > 0));
        CHECK((picture.At(80, 60)[1] > 127) == (back.g > 0));
        CHECK((picture.At(80, 60)[2] > 127) == (back.b > 0));
        for (const Ref<Renderer>& screen : feed->screens)
            CHECK(screen->Overrides().Find("_BaseMap")->texture.get() == feed->Target());
    }
    // Then two a second, in turn.
    size_t later = office.PicturesIn(500);
    // Ten seconds at two a second make 20; waiting for a whole frame each time can cost one or
    // two.
    CHECK(later >= 18);
    CHECK(later <= 20);
    std::map<std::string, int> turns;
    for (const std::string& name : office.drawn) ++turns[name];
    for (auto& [name, count] : turns) CHECK(std::abs(count - int(later) / 5) <= 1);

    // Never in a long frame.
    while (office.PicturesIn(1) == 0) continue;
    // 22 frames are 0.44 seconds, just short of the half second.
    CHECK(office.PicturesIn(22) == 0);
    // Now a picture is due, but a frame of 0.2 seconds is far above 1.3 times the average. The
    // timer is kept, so the next normal frame draws it.
    office.peer.Frame(0.2);
    CHECK(office.drawn.empty());
    CHECK(office.PicturesIn(1) == 1);

    office.camera.transform.SetRotation(Quaternion::Euler(0, 180, 0));
    // Visibility is that of the last frame, so a picture may still come just after the turn.
    office.PicturesIn(2);
    CHECK(office.PicturesIn(100) == 0);
}

TEST_CASE("screens are dealt the same way each time, with the copies of a feed apart") {
    auto deal = [](int feeds, int screens, std::string* warnings = nullptr) {
        Office office(feeds, screens);
        if (!office.Open()) return std::string();
        // The first frame in which the wall is watched deals the screens.
        office.PicturesIn(1);
        if (warnings) *warnings = office.warnings;
        return office.Layout();
    };
    std::string layout = deal(5, 12);
    if (layout.empty()) return;
    // A new office with the same seed and positions must give the same layout.
    CHECK(layout == deal(5, 12));
    std::map<char, int> copies;
    for (char feed : layout) ++copies[feed];
    CHECK(copies.size() == 5);
    // Twelve screens for five feeds: two feeds get three, the others two.
    for (auto& [feed, count] : copies) CHECK((count == 2 || count == 3));
    for (size_t i = 0; i < 12; ++i) {
        // Neighbours to the side, except at the end of a row, and then those in the next row must
        // differ.
        if (i % 4 < 3) CHECK(layout[i] != layout[i + 1]);
        if (i < 8) CHECK(layout[i] != layout[i + 4]);
    }

    std::string warnings;
    layout = deal(12, 8, &warnings);
    // With too few screens no feed is shown twice, and four of the twelve go without.
    CHECK(std::set(layout.begin(), layout.end()).size() == 8);
    CHECK(warnings.find("[CctvWall] 'Wall' has 12 feeds but only 8 screens") != std::string::npos);
}
