// One player alone and two friends play the whole story, from the first morning of a fresh world to the credits. They
// do everything that the work orders ask for themselves, with mouse and keyboard, and pay for it with what they earn.
//
// It takes minutes, so it only runs when told where to keep the world: EGGSHIFT_STORY=/tmp/world ./test story. Each
// night's world is kept in a folder of its own, from which the story can be continued. EGGSHIFT_ORDERS=12 starts as if
// others had already done that many orders. EGGSHIFT_TELL=1 prints what the players do.
//
// EGGSHIFT_SEED gives them another egg, and other luck; EGGSHIFT_CREW=4 makes them four.
//
// In one go, they take five to seven days from a fresh world to the end: on an idle machine, two minutes for a player
// alone, and longer for more players.
#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/GameEndController.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/events/damage/BurstPipe.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/robots/BotFleetManager.h"
#include "game/machines/BalanceTransferMachine.h"
#include "game/menus/ending/EndStatRows.h"
#include "game/menus/ending/GameEndUI.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/scaffold/Toolbox.h"
#include "game/simulations/testing/Colleague.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/tools/Bucket.h"
#include "game/tools/Hammer.h"
#include "game/tools/Maddock.h"
#include "game/tools/Shovel.h"

#include <cstdlib>
#include <doctest/doctest.h>
#include <filesystem>
#include <map>

namespace {

// One of them. What it does depends on the current order.
class Friend : public Worker {
    COMPONENT(Friend, Worker);

public:
    GameEnding ending = GameEnding::Escaped;

protected:
    Routine Work() override {
        eggSide = Atan2(WayInto().x, WayInto().z) * RadToDeg;
        co_await LeaveRoom();
        co_await StartShift();
        Note("waits for the egg");
        co_await Until{[] { return BreakManager::IsWorkHudShown(); }};
        for (;;) {
            co_await LeaveRoom();                                             // a chore may have led there
            if (std::ranges::any_of(BurstPipe::All(), &BurstPipe::IsLeaking)) // nobody digs under water
                co_await Do("patches pipes");
            const WorkOrderStep* order = DailyTaskManager::Instance()->CurrentStep();
            co_await (order ? Follow(order) : End());
            co_await TakeBadge();
            co_await Seconds{0.2};
        }
    }

private:
    // Where one of them is enough, the other earns money.
    Routine Follow(const WorkOrderStep* order) {
        using enum WorkOrderVerb;
        switch (order->verb) {
        case PeelShell: return Open();
        case PlaceScaffold:
        case ScaffoldHeight: return IsFirst() ? Build() : Earn();
        case ShredDeposits:
            if (order->resource == ResourceType::EggParasite)
                return IsFirst() ? Do("hunts grubs") : Index() == 1 ? Do("stands by") : Earn();
            if (IsFirst() && !KnowsLowFind() && random.Value() < (IsAlone() ? 0.8f : 0.95f))
                return Do("scans");
            return Earn();
        case DepositValue: return Earn();
        case ScanDeposits: return IsFirst() ? Do("scans") : Earn();
        case UpgradeScanner: return Balance() > 5400 ? Do("improves the scanner") : Earn();
        case BuyRobots: return BuyRobot();
        case BurstArterySacks: return Search();
        case BreachLayer: return IsFirst() ? Blast() : Earn();
        case FindYolk: return IsFirst() ? StrikeYolk() : Earn();
        default: return !IsFirst() && random.Value() < 0.2f ? Do("scans") : Earn();
        }
    }

    // Anything higher takes a tunnel, and another scan may show something nearer.
    bool KnowsLowFind() const {
        constexpr float Low = 2.5f;
        auto place = KnowsFind(*this);
        return place && place->y < Low;
    }

    Routine Open() {
        co_await Do("breaks shell");
        co_await Do("peels shell");
    }

    // Buys again what was left up on the scaffold.
    Routine Build() {
        bool hasBox = IsThere<Toolbox>([](const Toolbox& box) { return !box.IsEmpty(); });
        bool hasHammer = IsThere<Hammer>([](const Hammer&) { return true; });
        if (!hasBox && Balance() > 6000) co_await Buy(*this, "Toolbox", hasBox);
        if (!hasHammer && Balance() > 2000) co_await Buy(*this, "Hammer", hasHammer);
        co_await (hasBox && hasHammer ? Do("builds") : Earn());
    }

    // They save up together: the others give the first what they have.
    Routine BuyRobot() {
        const int price = BotFleetManager::Instance()->PricesFor(BotType::Collector)[0];
        bool isDone = false;
        int all = 0;
        bool isPaid = false;
        for (const PlayerController* player : GameManager::GetKnownPlayers()) {
            all += player->balanceCents;
            isPaid |= player->index == 0 && player->balanceCents >= price;
        }
        if (isPaid && IsFirst())
            co_await Unlock(*this, "pad_collector_1", isDone);
        else if (isPaid || all < price + 2000)
            co_await Earn();
        else
            co_await ShareMoney();
    }
    Routine ShareMoney() {
        Note(IsFirst() ? "takes the money" : "gives the money");
        auto& machine = *GameObject::Find<BalanceTransferMachine>();
        Ref<BadgeReader> reader = machine.gameObject.GetAllInChildren<BadgeReader>()[IsFirst() ? 1 : 0];
        bool isIn = false;
        co_await WalkTo(reader->transform.Position() + reader->transform.Forward() * 0.9f, 0.2f);
        co_await Use(reader, isIn);
        if (isIn) co_await Seconds{45};
    }

    Routine Search() {
        if (!IsFirst() && !KnowsFind(*this)) co_return co_await Earn();
        if (IsFirst() && !KnowsLowFind()) { // a better scanner sees deeper
            constexpr int Rich = 40000;
            if (Balance() > Rich && random.Value() < 0.3f) co_return co_await Do("improves the scanner");
            co_await Do("scans");
            if (!KnowsFind(*this) && random.Value() < 0.8f) co_return co_await Earn(); // until the scanner has cooled
        }
        co_await Replace<Pickaxe>("Pickaxe");
        co_await Replace<Shovel>("Shovel");
        co_await Do("bursts sacks");
    }

    // If plating still covers it, that takes another stick.
    Routine StrikeYolk() {
        const DailyTaskManager& orders = *DailyTaskManager::Instance();
        const int strikes = orders.Progress();
        co_await Do("strikes the yolk");
        if (orders.CurrentStep() && orders.Progress() == strikes) co_await Blast();
    }
    Routine Blast() {
        bool hasBlown = false;
        for (int tries = 0; tries < 3 && !hasBlown; ++tries) co_await BlastPlating(*this, hasBlown);
        if (!hasBlown) co_await Earn();
    }

    Routine End() {
        co_await Do(ending == GameEnding::Cooked ? "cooks the chicken" : "sets the chicken free");
        co_await Do("packs the chicken");
    }

    // Whatever pays best at the moment
    Routine Earn() {
        bool has = false;
        if (Balance() > 5000 && random.Value() < 0.05f)
            co_await Do("repairs a robot"); // it may be in the way
        if ((IsCarrying<FreedDeposit>() || LiesAbout()) && Balance() > 1000) {
            co_await Unlock(*this, "depot", has);
            co_await Do("shreds");
            if (Doing() == "shreds") co_return; // otherwise it is where no hand can reach
        }
        if (!IsCarrying<Maddock>()) co_await Take<Maddock>(has);
        if (!IsCarrying<Maddock>() && Balance() > 7500 && random.Value() < 0.5f)
            co_await Buy(*this, "Maddock", has); // it can also peel
        co_await Replace<Shovel>("Shovel");
        co_await Replace<Pickaxe>("Pickaxe");
        constexpr size_t WorthTheWay = 4;
        const bool isBucketWanted = DailyTaskManager::AsksFor(WorkOrderVerb::DepositBuckets);
        const bool isNothingLeft = IsAlone() && LooseCount() < WorthTheWay;
        const float enough = isBucketWanted || isNothingLeft ? 0.5f : 0.9f; // of a bucket
        bool isSearching = DailyTaskManager::AsksFor(WorkOrderVerb::ShredDeposits) &&
                           (KnowsFind(*this) || (IsFirst() && random.Value() < 0.5f)); // in that case, flesh can wait
        // Only one of them needs to collect what somebody left standing.
        const bool tidies = random.Value() * float(GameManager::GetKnownPlayers().size()) < 1;
        auto isFull = [=](const Bucket& bucket) {
            return bucket.Fill() >= enough && (tidies || bucket.holder);
        };
        if (!isSearching && IsThere<Bucket>(isFull)) {
            co_await Do("sells");
            if (Doing() == "sells a bucket") co_return;
        }
        bool isFleshWanted = isBucketWanted || DailyTaskManager::AsksFor(WorkOrderVerb::DepositValue);
        if (!isFleshWanted) co_await Do("digs something out");
        if (IsCarrying<FreedDeposit>()) co_return;
        if (!isSearching && LooseCount() >= WorthTheWay) {
            co_await Do("gathers");
            if (Doing() == "gathers") co_return;
            if (BestFill() > 0) co_return co_await Do("sells"); // the bucket takes nothing of what is left
        }
        if (isSearching) co_return co_await Do("digs a tunnel");
        Note("looks for work");
        co_await Dig();
        if (Doing() == "looks for work") co_await Open();
    }

    // Alone, a player continues where a lot came loose, and otherwise moves on. In a crew, others may have
    // gathered it.
    Routine Dig() {
        static const std::string Places[] = {"digs", "digs inside the egg", "digs from the scaffold"};
        constexpr size_t Much = 5; // pieces
        const size_t pieces = LooseCount();
        const bool isBlasting = DailyTaskManager::AsksFor(WorkOrderVerb::BreachLayer) ||
                                DailyTaskManager::AsksFor(WorkOrderVerb::FindYolk);
        const bool isBucketWanted = DailyTaskManager::AsksFor(WorkOrderVerb::DepositBuckets);
        if (!IsAlone()) _digsAt = isBucketWanted || random.Value() < 0.4f ? 0 : random.Value() < 0.8f ? 1 : 2;
        if (isBlasting && _digsAt == 1) ++_digsAt; // not below the others' dynamite
        co_await Do(Places[_digsAt]);
        if (!IsAlone() || LooseCount() >= pieces + Much) co_return;
        _digsAt = (_digsAt + 1) % std::size(Places);
        if (_digsAt == 0) co_await Open(); // opens more of the egg
    }
    static size_t LooseCount() { return ResourcePickupManager::Instance()->GetSaveData().pickups.size(); }

    // Tools wear out.
    template <class Tool>
    Routine Replace(std::string name) {
        bool has = IsThere<Tool>([](const Tool& tool) { return !tool.IsBroken(); });
        if (!has && Balance() > 5000) co_await Buy(*this, name, has);
    }
    bool LiesAbout() const {
        return std::ranges::any_of(GameObject::FindAll<FreedDeposit>(), [this](const FreedDeposit* each) {
            return !each->PickupLocked && !each->holder && CanReach(each->transform.Position());
        });
    }
    template <class Item, class Choice>
    bool IsThere(Choice choice) const { // within reach
        return std::ranges::any_of(GameObject::FindAll<Item>(), [&](const Item* each) {
            bool isMine = each->holder == Player::Local()->GetItemHolder();
            return choice(*each) && (isMine || (!each->holder && CanReach(each->transform.Position())));
        });
    }
    template <class Item>
    static bool IsCarrying() { // in a hand or in a pocket
        return std::ranges::any_of(GameObject::FindAll<Item>(), [](const Item* each) {
            return each->holder == Player::Local()->GetItemHolder();
        });
    }
    static float BestFill() {
        float best = 0;
        for (const Bucket* bucket : GameObject::FindAll<Bucket>())
            if (bucket->holder == Player::Local()->GetItemHolder()) best = Max(best, bucket->Fill());
        return best;
    }
    static int Balance() { return Player::Local()->playerController->balanceCents; }
    static int Index() { return Player::Local()->playerController->index; }
    static bool IsFirst() { return Index() == 0; }
    static bool IsAlone() { return GameManager::GetKnownPlayers().size() == 1; }

    size_t _digsAt = 0; // an index into three places
};
COMPONENT_CLASS(Friend) {}

class Story {
public:
    Story(std::string folder, GameEnding ending, int people) : _folder(std::move(folder)), _ending(ending) {
        std::filesystem::create_directories(_folder);
        CrewMember::hostFolder = _folder;
        Begin(people);
    }
    ~Story() { CrewMember::hostFolder.clear(); }

    // The last screen names the players, and says what each has done.
    void CheckCredits() {
        auto isOver = [] { return GameObject::Find<GameEndUI>()->menu->alpha == 1; };
        _crew->RunUntil([&] { return All(isOver); }, 300);
        for (size_t i = 0; i < _crew->Size(); ++i) {
            std::map<std::string, int> deeds;
            for (const EndStatSlot* slot :
                 (*_crew)[i].Do([] { return GameObject::FindAll<EndStatSlot>(); })) {
                const std::string& value = slot->value->text;
                deeds[slot->playerName->text] += value.find_first_of("123456789") != std::string::npos;
            }
            CHECK(deeds.size() == _crew->Size());
            const int least = _crew->Size() > 1 ? 3 : 2; // alone, the crew's totals say the rest
            for (size_t j = 0; j < _crew->Size(); ++j) CHECK(deeds[Names[j]] >= least);
        }
    }

    // Another run starts from the beginning, and the saves of this one are still there.
    void CheckNext() {
        _crew = nullptr;
        for (bool isNew : {true, false}) {
            CrewMember::hostFolder = isNew ? _folder + "-next" : _folder;
            Colleague::nextId = Colleague::IdOf(1);
            Crew<Colleague> crew(1, "content", 1);
            crew.AwaitWorlds();
            crew.Run(1);
            int orders = crew.Host().Do([] { return DailyTaskManager::Instance()->StepIndex(); });
            CHECK((crew.Host().Do(&SaveManager::Today) == 0) == (isNew || _day == 0));
            CHECK((orders == 0) == (isNew || _day == 0));
        }
    }

    void Play() {
        constexpr double Weeks = 30000; // seconds, which is eighteen days
        auto hasEnded = [] { return GameEndController::Ending() != GameEnding::None; };
        for (double end = _crew->Now() + Weeks; _crew->Now() < end && !Host().Do(hasEnded);) {
            Tell();
            _crew->Run(5);
            Keep();
        }
        _crew->RunUntil([&] { return All([this] { return GameEndController::Ending() == _ending; }); }, 5);
    }

private:
    PlayingMember& Host() { return _crew->Host(); }
    template <class Condition>
    bool All(Condition condition) {
        for (size_t i = 0; i < _crew->Size(); ++i)
            if (!(*_crew)[i].Do(condition)) return false;
        return true;
    }
    static constexpr const char* Names[] = {"Ada", "Ben", "Cleo", "Dan"};

    void Begin(int people) {
        const char* text = std::getenv("EGGSHIFT_SEED");
        const uint32_t seed = text ? uint32_t(std::atoi(text)) : 1;
        Colleague::nextId = Colleague::IdOf(1);
        _crew = std::make_unique<Crew<Colleague>>(1, "content", seed);
        _crew->frameSeconds = 0.066;
        _crew->AwaitWorlds();
        for (int i = 2; i <= people; ++i) {
            Colleague::nextId = Colleague::IdOf(i);
            _crew->Join({.delay = 0.08, .loss = 0.03});
            _crew->AwaitWorlds();
        }
        _day = Host().Do(&SaveManager::Today);
        _crew->Run(1); // they send their own names first
        Host().Do([&] {
            for (PlayerController* player : GameManager::GetAllPlayerControllers())
                player->steamName = Names[player->index];
        });
        Host().Do([] { // others have worked here before
            const char* orders = std::getenv("EGGSHIFT_ORDERS");
            while (orders && DailyTaskManager::Instance()->StepIndex() < std::atoi(orders))
                DailyTaskManager::Instance()->ServerCompleteStep();
        });
        for (size_t i = 0; i < _crew->Size(); ++i) {
            _friends[i] = &Worker::Begin<Friend>((*_crew)[i], 2 * seed + uint32_t(i));
            _friends[i]->ending = _ending;
        }
    }

    // Each night's world, once it has been written
    void Keep() {
        int today = Host().Do(&SaveManager::Today);
        if (std::exchange(_day, today) == today) return;
        std::filesystem::path night = _folder + "-night-" + std::to_string(today);
        std::error_code isGone; // for a file that the game is just replacing
        do {
            std::filesystem::remove_all(night);
            std::filesystem::copy(_folder, night, std::filesystem::copy_options::recursive, isGone);
        } while (isGone == std::errc::no_such_file_or_directory);
    }

    void Tell() {
        static const bool tells = std::getenv("EGGSHIFT_TELL");
        std::string text = Host().Do([] {
            const DailyTaskManager& orders = *DailyTaskManager::Instance();
            const WorkOrderStep* order = orders.CurrentStep();
            return fmt::format("day {} {} {} {}/{}", SaveManager::Today() + 1,
                               DayClock::FormatTime(BreakManager::Clock()->InGameMinutes()),
                               order ? order->descriptionKey : "the end", orders.Progress(),
                               orders.StepTarget());
        });
        for (size_t i = 0; i < _crew->Size(); ++i) {
            Colleague& member = (*_crew)[i];
            Vector3 place = member.Body()->WorldPosition();
            text +=
                fmt::format("; ${:.2f} {} at ({:.1f}, {:.1f}, {:.1f})", member.Player()->balanceCents * 0.01,
                            _friends[i]->Doing(), place.x, place.y, place.z);
            if (tells)
                for (const std::string& line : member.log) fmt::print(stderr, "   {} {}\n", i, line);
            member.log.clear();
        }
        if (tells) fmt::print(stderr, "{:.0f} {}\n", _crew->Now(), text);
    }

    std::string _folder;
    GameEnding _ending;
    std::unique_ptr<Crew<Colleague>> _crew;
    Friend* _friends[4] = {};
    int _day = 0;
};
}

static void PlayStory(GameEnding ending, int people) {
    if (const char* crew = std::getenv("EGGSHIFT_CREW")) people = std::atoi(crew);
    const char* name = ending == GameEnding::Cooked ? "cooked" : "escaped";
    Story story(fmt::format("{}/{}-{}", std::getenv("EGGSHIFT_STORY"), name, people), ending, people);
    story.Play();
    story.CheckCredits();
    story.CheckNext();
}

TEST_CASE("a player alone plays the story until the chicken has escaped" *
          doctest::test_suite("story-escaped-alone") * doctest::skip(!std::getenv("EGGSHIFT_STORY"))) {
    PlayStory(GameEnding::Escaped, 1);
}
TEST_CASE("a player alone plays the story until the chicken is cooked" *
          doctest::test_suite("story-cooked-alone") * doctest::skip(!std::getenv("EGGSHIFT_STORY"))) {
    PlayStory(GameEnding::Cooked, 1);
}
TEST_CASE("two friends play the story until the chicken has escaped" * doctest::test_suite("story-escaped") *
          doctest::skip(!std::getenv("EGGSHIFT_STORY"))) {
    PlayStory(GameEnding::Escaped, 2);
}
TEST_CASE("two friends play the story until the chicken is cooked" * doctest::test_suite("story-cooked") *
          doctest::skip(!std::getenv("EGGSHIFT_STORY"))) {
    PlayStory(GameEnding::Cooked, 2);
}
