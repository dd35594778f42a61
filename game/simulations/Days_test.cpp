// A crew lives whole days in the facility, over a bad line: it works, sleeps, and continues the next morning, on some
// days in a restarted program. After each day all peers must have the same world, and every cent must be accounted for.
// EGGSHIFT_DAYS and EGGSHIFT_SEED make the crew live longer, or differently; EGGSHIFT_ORDERS is how many work orders
// were done before, and EGGSHIFT_MINUTE how many seconds a minute of the facility's clock takes.
#include "engine/base/Memory.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/agitation/AgitationManager.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/fleet/robots/BotFleetManager.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/RunRecord.h"
#include "game/save/SaveManager.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/shell/EggShellManager.h"
#include "game/simulations/testing/Colleague.h"
#include "game/simulations/testing/FleetWatch.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/WorldView.h"
#include "game/terrain/EggTerrain.h"

#include <cstdlib>
#include <doctest/doctest.h>

namespace {

double Setting(const char* name, double usual) {
    const char* text = std::getenv(name);
    return text ? std::atof(text) : usual;
}

// With EGGSHIFT_TELL=1, prints what the crew does.
void Tell(const std::string& text) {
    static const bool tells = std::getenv("EGGSHIFT_TELL");
    if (tells) fmt::print(stderr, "{}\n", text);
}

class Days {
public:
    explicit Days(uint32_t seed) : _random(seed) {
        CrewMember::hostFolder = _folder.path;
        Begin();
        int orders = int(Setting("EGGSHIFT_ORDERS", _random.Int(0, 7)));
        Host().Do([&] { // others have worked here before
            while (DailyTaskManager::Instance()->StepIndex() < orders)
                DailyTaskManager::Instance()->ServerCompleteStep();
        });
    }
    ~Days() { CrewMember::hostFolder.clear(); }

    // From the morning until everyone has read the night's results, and on to the next morning
    void Live() {
        int today = Host().Do(&SaveManager::Today);
        INFO("day ", today + 1);
        for (Worker* worker : _workers) worker->mayGetUp = false;
        auto readResults = [] { return ShiftSummaryManager::Instance()->IsPresented(); };
        int leaving = _random.Int(20, 80);
        for (int second = 0; second < 130 + int(840 * _minute) && !All(readResults); ++second) {
            Tell(fmt::format("{}: {}", second, Story()));
            Host().Do([this] { _fleet.Look(); });
            if (second == leaving) Replace(size_t(_random.Int(1, int(_crew->Size()))));
            _crew->Run(1);
        }
        if (!All(readResults)) FAIL("nobody reads the results: ", Story());
        _crew->Run(2);
        Tell(Achieved());
        CompareWorlds();
        CheckBooks();
        CheckFleet();
        for (Worker* worker : _workers) worker->mayGetUp = true;
        _crew->RunUntil([&] { return All([] { return !BreakManager::IsSleepPhase(); }); }, 60);
        CHECK(Host().Do(&SaveManager::Today) == today + 1);
        CheckLogs();
        if (_random.Value() < 0.3f) Begin();
    }

private:
    PlayingMember& Host() { return _crew->Host(); }

    // The host's program starts, and continues the world that it saved.
    void Begin() {
        _workers.clear();
        _crew.reset();
        Colleague::nextId = Colleague::IdOf(1);
        _crew = std::make_unique<Crew<Colleague>>(1, "content", _random.Bits());
        _crew->frameSeconds = 0.04;
        Host().Do([this] {
            DayClock& clock = *BreakManager::Clock();
            for (const Type::Field& field : clock.GetClass().Fields())
                if (field.name == std::string_view("realSecondsPerInGameMinute"))
                    field.type().Copy(reinterpret_cast<char*>(&clock) + field.offset, &_minute);
            FinanceManager::ServerOnTransaction().AddStatic(
                this, [this](uint64_t player, int cents, const std::string&) { _balances[player] += cents; });
        });
        for (int i = 2; i <= 4; ++i) Join(Colleague::IdOf(i));
        _crew->AwaitWorlds();
        for (size_t i = 0; i < 4; ++i) Hire(i);
        Host().Do(&OwnFleet);
    }

    static void OwnFleet() {
        for (GarageTerminal* terminal : GameObject::FindAll<GarageTerminal>())
            if (terminal->TerminalId() == "garage" || terminal->TerminalId().starts_with("cart") ||
                BotFleetManager::TryGetBotType(*terminal))
                terminal->ServerForceUnlock();
    }

    void Join(uint64_t id, const std::string& computer = "") {
        Colleague::nextId = id;
        _crew->Join({.delay = double(_random.Float(0.02f, 0.12f)), .loss = 0.04}, computer);
        _crew->AwaitWorlds();
    }

    void Hire(size_t index) {
        _workers.insert(_workers.begin() + int(index), &Worker::Begin((*_crew)[index], _random.Bits()));
    }

    // Somebody's program ends, and the player comes back.
    void Replace(size_t index) {
        Colleague& member = (*_crew)[index];
        uint64_t id = member.Player()->steamId;
        std::string computer = member.transport.Host();
        _workers.erase(_workers.begin() + int(index));
        _random.Value() < 0.5f ? _crew->Leave(member) : _crew->Drop(member);
        _crew->Run(double(_random.Float(3, 12))); // no program starts any faster
        Join(id, computer);
        Hire(_crew->Size() - 1);
    }

    template <class Condition>
    bool All(Condition condition) {
        for (size_t i = 0; i < _crew->Size(); ++i)
            if (!(*_crew)[i].Do(condition)) return false;
        return true;
    }

    std::string Story() {
        std::string story;
        for (size_t i = 0; i < _crew->Size(); ++i) {
            Vector3 place = (*_crew)[i].Body()->WorldPosition();
            story += fmt::format("{} {} at ({:.1f}, {:.1f}, {:.1f}); ", i, _workers[i]->Doing(), place.x,
                                 place.y, place.z);
        }
        return story + Host().Do([this] { return _fleet.Tell(); });
    }

    std::string Achieved() {
        return Host().Do([this] {
            const ScaffoldGrid& scaffold = ScaffoldManager::Instance()->Grid();
            int tight = 0;
            for (const auto& [id, piece] : scaffold.pieces)
                for (float bolt : piece.boltTightness) tight += bolt == 1;
            std::string story;
            auto tell = [&]<class... Values>(fmt::format_string<Values...> text, Values&&... values) {
                story += fmt::format(text, std::forward<Values>(values)...) + "; ";
            };
            tell("{} strikes at the shell", GameObject::Find<EggShellManager>()->OperationCount());
            tell("{} edits of the flesh", GameObject::Find<EggTerrain>()->OperationCount());
            tell("{} pickups", ResourcePickupManager::Instance()->GetSaveData().pickups.size());
            tell("{} pieces of scaffold with {} tight bolts", scaffold.pieces.Size(), tight);
            tell("agitation {:.0f}, calmed {} times", AgitationManager::Instance()->Agitation(),
                 CreatureWarningDirector::Instance()->SolvesThisCycle());
            tell("order {}, {} done", DailyTaskManager::Instance()->StepIndex(),
                 DailyTaskManager::Instance()->Progress());
            for (auto [player, cents] : _balances) tell("player {} earned {} cents", player, cents);
            tell("{} MB in use", ResidentBytes() >> 20);
            return story;
        });
    }

    // Messages on their way have some seconds to arrive. Things that never rest, such as a game that plays by itself,
    // are always a little ahead on the host.
    void CompareWorlds() {
        std::map<std::string, std::string> restless;
        WorldView last(Host());
        _crew->Run(1);
        for (size_t i = 1; i < _crew->Size(); ++i) {
            INFO("the host's world, and that of client ", i);
            auto compare = [&] {
                WorldView now(Host());
                restless.merge(now.DifferencesFrom(last));
                last = now;
                auto differences = now.DifferencesFrom(WorldView((*_crew)[i]));
                std::erase_if(differences, [&](const auto& each) { return restless.contains(each.first); });
                return differences;
            };
            auto differences = compare();
            for (int tries = 0; tries < 10 && !differences.empty(); ++tries) {
                _crew->Run(0.5);
                auto now = compare();
                std::erase_if(differences, [&](const auto& each) { return !now.contains(each.first); });
            }
            CHECK(differences.empty());
            for (const auto& [name, difference] : differences) MESSAGE(name, ": ", difference);
        }
    }

    void CheckBooks() {
        for (size_t i = 0; i < _crew->Size(); ++i) {
            INFO("member ", i);
            PlayerController& player = *(*_crew)[i].Player();
            CHECK(player.balanceCents == 2000 + _balances[player.steamId]);
        }
    }

    void CheckFleet() {
        for (const std::string& complaint : _fleet.complaints) FAIL_CHECK(complaint);
        _fleet.complaints.clear();
    }

    void CheckLogs() {
        for (size_t i = 0; i < _crew->Size(); ++i) {
            for (const std::string& line : (*_crew)[i].log) {
                if (line.starts_with("error"))
                    FAIL_CHECK(i, " ", line);
                else
                    Tell(line);
            }
            (*_crew)[i].log.clear();
        }
    }

    Random _random;
    TemporaryFolder _folder{"days"};
    float _minute = float(Setting("EGGSHIFT_MINUTE", 0.1));
    std::unique_ptr<Crew<Colleague>> _crew;
    std::vector<Worker*> _workers;
    FleetWatch _fleet;
    std::map<uint64_t, int> _balances; // since the first day, according to the server's books
};
}

TEST_CASE("a crew lives whole days, and everyone sees the same world after each" *
          doctest::test_suite("crew-days")) {
    Days days(uint32_t(Setting("EGGSHIFT_SEED", 1)));
    for (double day = 0; day < Setting("EGGSHIFT_DAYS", 1); ++day) days.Live();
}

TEST_CASE("worlds that differ in one field are recognised as different") {
    PlayerCrew crew(2);
    crew.AwaitWorlds();
    crew.Run(3);
    CHECK(WorldView(crew.Host()).DifferencesFrom(WorldView(crew[1])).empty());
    crew[1].Do([&] { crew[1].Player()->balanceCents = 7; }); // only its own copy
    CHECK(WorldView(crew.Host()).DifferencesFrom(WorldView(crew[1])).size() == 1);
}

TEST_CASE("a player who comes back from a broken line finds their money, even if their router's address has changed") {
    Colleague::nextId = Colleague::IdOf(1);
    Crew<Colleague> crew(1, "content");
    Colleague::nextId = Colleague::IdOf(2);
    Colleague& guest = crew.Join();
    crew.AwaitWorlds();
    crew.Drop(guest);
    crew.Run(10);
    Colleague& back = crew.Join({.delay = 0.3});
    crew.AwaitWorlds();
    crew.Run(1);
    CHECK(back.Player()->balanceKnown);
    CHECK(back.Player()->balanceCents == 2000);
    CHECK(crew.Host().Do([] { return RunRecord::Current()->maxCrew; }) == 2); // the player counts once

    // Until the host gives up the old line, the player is there twice; as far as the others know, they never left.
    for (double end = crew.Now() + 40; crew.Now() < end; crew.Run(0.5))
        for (Colleague* each : {&crew.Host(), &back}) REQUIRE(!IsTold(*each, "Info_FriendLeft"));
}
