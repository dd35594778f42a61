// Two friends who have never seen the game, each in front of the first screen: one hosts from the menu, with mouse and
// keyboard, the other joins from there with only a gamepad. Both do what the screen says, until each has sold a bucket.
// EGGSHIFT_TELL=1 prints what they do.
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/ui/controls/Selectable.h"
#include "game/daycycle/BreakManager.h"
#include "game/hosting/LanDiscovery.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/menus/MainMenuController.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/shell/EggShellManager.h"
#include "game/simulations/testing/Worker.h"
#include "game/tools/Bucket.h"

#include <doctest/doctest.h>

namespace {

class Newcomer : public Worker {
    COMPONENT(Newcomer, Worker);

public:
    void Begin(uint32_t seed) {
        random = Random(seed);
        StartRoutine(FirstHour());
    }
    static bool HasEarned() { return Player::Local()->playerController->balanceCents > 2000; }

private:
    Routine FirstHour() {
        co_await Until{[this] { return IsFit() && Player::Local()->playerController; }};
        co_await LeaveRoom();
        co_await StartShift();
        Note("waits for the egg");
        co_await Until{[] { return BreakManager::IsWorkHudShown(); }};
        std::vector<int> outOfReach; // pieces that didn't move
        for (;;) {                   // a player who has sold a bucket leaves the next pieces to the other
            std::vector<int> loose = LooseShell();
            if (HasFilledBucket() && !HasEarned()) {
                co_await Do("sells");
            } else if (loose == outOfReach) {
                co_await Do("breaks shell");
            } else {
                co_await Do("peels shell");
                if (LooseShell() == loose) outOfReach = loose;
            }
            if (!HasFilledBucket() && !HasEarned()) co_await Do("gathers");
            co_await Seconds{0.2};
        }
    }
    Routine Do(std::string chore) {
        co_await Worker::Do(std::move(chore));
        co_await TakeBadge(); // others want to sell, too
    }
    static std::vector<int> LooseShell() {
        std::vector<int> ids;
        GameObject::Find<EggShellManager>()->CollectPeelableChunkIds(ids);
        return ids;
    }
    static bool HasFilledBucket() { // in their hands or in a pocket
        return std::ranges::any_of(GameObject::FindAll<Bucket>(), [](const Bucket* bucket) {
            return bucket->CurrentUnits() > 0 && bucket->holder == Player::Local()->GetItemHolder();
        });
    }
};
COMPONENT_CLASS(Newcomer) {}

// Translates what such a worker does with keyboard and mouse into a gamepad's input. The game sees neither of the two.
class NewcomerWithGamepad : public Newcomer {
    COMPONENT(NewcomerWithGamepad, Newcomer);

protected:
    void Awake() override {
        auto imagine = [](const char* name) -> InputDevice& {
            return Input::Current().Add(DeviceLayout{"Imagined", {}, DeviceLayout::Find(name)->controls});
        };
        _keyboard = &imagine("Keyboard");
        _mouse = &imagine("Mouse");
        _gamepad = &Input::Current().Add("Gamepad");
    }
    void Update() override {
        auto held = [this](Key key) { return _keyboard->Find(key)->IsHeld() ? 1.0f : 0.0f; };
        _gamepad->Set("leftStick", Vector2(held(Key::D) - held(Key::A), held(Key::W) - held(Key::S)));
        for (auto [key, button] : {std::pair(Key::E, "buttonWest"),
                                   {Key::Q, "buttonNorth"},
                                   {Key::Space, "buttonSouth"},
                                   {Key::Digit1, "dpad/up"},
                                   {Key::Digit2, "dpad/right"},
                                   {Key::LeftShift, "leftStickPress"}})
            _gamepad->Set(button, held(key));
        _gamepad->Set("rightTrigger", _mouse->Find("leftButton")->Value());
        _gamepad->Set("leftTrigger", _mouse->Find("rightButton")->Value());
        Vector2 way = _mouse->Find("delta")->Vector();
        _gamepad->Set("rightStick", way.Normalized() * Sqrt(Min(way.Length() / 200, 1)));
    }

private:
    InputDevice* _gamepad = nullptr;
};
COMPONENT_CLASS(NewcomerWithGamepad) {}

class Guest : public PlayingMember {
public:
    using PlayingMember::PlayingMember;

    void MakeManager() override {
        PlayingMember::MakeManager();
        MyNetworkManager::Instance()->offlineScene = "MainMenu";
        Instantiate(*Assets::LoadTemplate("Prefabs/Menus/LoadingOverlay")).Persist();
        Scenes::Load("MainMenu");
    }
    bool IsPlaying() {
        return Do([] { return ::Player::Local() && !LoadingScreen::Current().IsVisible(); });
    }
    std::string Selected() {
        return Do([] {
            GameObject* selected = EventSystem::Current()->Selected();
            return selected ? selected->name : "";
        });
    }
    template <class Someone>
    Newcomer& Begin(uint32_t seed) {
        return Do([&]() -> Newcomer& {
            Newcomer& someone = GameObject::Create("newcomer").Add<Someone>();
            someone.Begin(seed);
            return someone;
        });
    }
};

class Friends : public CrewBase {
public:
    Friends() : CrewBase("content", 1) {
        frameSeconds = 0.04;
        PlayingMember::beginsAsleep = true;
        for (int i = 0; i < 2; ++i) {
            CrewMember& added = *_members.emplace_back(std::make_unique<Guest>(NextOptions({})));
            added.peer.Start();
            added.Do([&] { added.MakeManager(); });
        }
        PlayingMember::beginsAsleep = false;
    }
    Guest& operator[](size_t i) { return static_cast<Guest&>(*_members[i]); }

    void Click(Guest& who, const char* name) {
        who.PointAt(who.Do([&] {
            Vector3 corners[4];
            GameObject::FindByName(name)->GetInChildren<Selectable>()->rect.WorldCorners(corners);
            Vector3 middle = (corners[0] + corners[2]) * 0.5f;
            return Vector2(middle.x, middle.y);
        }));
        Run(0.1);
        who.Click();
        Run(0.3);
    }
    void Press(Guest& who, const char* button) {
        who.Press(button);
        Run(0.1);
        who.Press(button, false);
        Run(0.3);
    }
};
}

TEST_CASE("two friends get from the first screen to their first money" * doctest::test_suite("first-hour")) {
    Friends friends;
    Guest &ann = friends[0], &ben = friends[1];
    friends.RunUntil([&] { return ann.Do(&MainMenuController::HasRevealed); }, 5);
    friends.Run(1.2);
    for (const char* button : {"Host", "Play"})
        for (int hit = 0; hit < 3; ++hit) friends.Click(ann, button);

    for (int steps = 0; steps < 5 && ben.Selected() != "Join"; ++steps) friends.Press(ben, "dpad/down");
    for (int hit = 0; hit < 3; ++hit) friends.Press(ben, "buttonSouth");
    friends.RunUntil([&] { return ann.IsPlaying(); }, 30);
    ben.Do([&] { // so that no real game nearby is found
        auto& search = *GameObject::Find<MultiInterfaceDiscovery>();
        search.StopDiscovery();
        GameObject::Find<LANDiscovery>()->DiscoveredServers.clear();
        search.OnServerFound.Raise({1, {"kcp", ann.transport.Host(), 7777}});
    });
    friends.Run(0.2);
    for (int steps = 0; steps < 3 && !ben.Do([] { return LoadingScreen::Current().IsVisible(); }); ++steps) {
        friends.Press(ben, "dpad/up");
        friends.Press(ben, "buttonSouth");
    }
    friends.RunUntil([&] { return ben.IsPlaying(); }, 30);

    Newcomer* newcomers[] = {&ann.Begin<Newcomer>(1), &ben.Begin<NewcomerWithGamepad>(2)};
    for (int second = 0; second < 480; ++second) {
        if (std::getenv("EGGSHIFT_TELL"))
            fmt::print(stderr, "{}: {}, {}\n", second, newcomers[0]->Doing(), newcomers[1]->Doing());
        if (ann.Do(&Newcomer::HasEarned) && ben.Do(&Newcomer::HasEarned)) break;
        friends.Run(1);
    }
    INFO("the one ", newcomers[0]->Doing(), ", the other ", newcomers[1]->Doing());
    CHECK(ann.Do(&Newcomer::HasEarned));
    CHECK(ben.Do(&Newcomer::HasEarned));
}
