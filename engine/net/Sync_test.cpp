// State that the server writes: what clients have, what they are told, and when.
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"

#include <doctest/doctest.h>
#include <fmt/ranges.h>

namespace {

// Tests synced values and collections with a host and its clients in one process, each with a
// world of its own. Shelf and Pointer hold the state under test. The tests write to the host's
// copy, let the crew run some frames and compare the clients' copies with it. Shelf also writes
// each notice into heard, so that one string shows what was told and in which order.
class Shelf : public NetworkComponent {
    COMPONENT(Shelf, NetworkComponent);

public:
    Sync<int> first{this, 1, &Shelf::OnFirstChanged};
    Sync<double> never{this, -1e9};
    SyncList<std::string> books{this, &Shelf::OnBooksChanged};
    SyncMap<int, std::string> places{this, &Shelf::OnPlacesChanged};
    SyncSet<uint32_t> borrowed{this, &Shelf::OnBorrowedChanged};
    // Declared after first, so the text from OnFirstChanged shows whether that hook already sees
    // the new value of a later field.
    Sync<std::string> last{this, &Shelf::OnLastChanged};
    std::string heard;

    std::string State() const {
        std::string text =
            fmt::format("{} {} {} | {} | ", first.Get(), never.Get(), last.Get(), fmt::join(books, " "));
        for (auto& [place, book] : places) text += fmt::format("{}={} ", place, book);
        for (uint32_t id : borrowed) text += fmt::format("#{} ", id);
        return text;
    }

private:
    void OnFirstChanged(int old, int now) {
        heard += fmt::format("{}>{} beside {} and {} books\n", old, now, last.Get(), books.Size());
    }
    void OnLastChanged(const std::string& old, const std::string& now) { heard += old + ">" + now + "\n"; }
    // The change is written as its number: 0 Add, 1 Insert, 2 Set, 3 Remove, 4 Clear.
    void OnBooksChanged(SyncChange change, int index, const std::string& old, const std::string& now) {
        heard += fmt::format("book {} {} {}>{}\n", int(change), index, old, now);
    }
    void OnPlacesChanged(SyncChange change, const int& place, const std::string& old,
                         const std::string& now) {
        heard += fmt::format("place {} {} {}>{}\n", int(change), place, old, now);
    }
    void OnBorrowedChanged(SyncChange change, const uint32_t& id) {
        heard += fmt::format("id {} {}\n", int(change), id);
    }
};
COMPONENT_CLASS(Shelf) { FIELDS(first); }

// Searches inside Do, so that Find looks in that member's world.
Shelf& ShelfOf(CrewMember& member) {
    return member.Do([]() -> Shelf& { return *GameObject::Find<Shelf>(); });
}
}

TEST_CASE("clients have the same state as the host, and are told about each change to a collection") {
    TestContent content{
        {"Prefabs/Shelf", R"({"components": {"NetworkIdentity": {"loose": true}, "Shelf": {"first": 5}}})"}};
    Crew crew(2, content.path);
    Shelf& shelf = crew.Host().Do([]() -> Shelf& {
        Shelf& shelf = *Instantiate(*Assets::LoadTemplate("Prefabs/Shelf")).Get<Shelf>();
        // Added before Spawn, so it reaches the client with the first contents and without a
        // notice.
        shelf.books.Add("atlas");
        NetworkServer::Spawn(shelf.gameObject);
        return shelf;
    });
    crew.Run(0.1);
    Shelf& copy = ShelfOf(crew[1]);
    CHECK(copy.State() == "5 -1000000000  | atlas | ");
    CHECK(copy.heard == ""); // the content had already set it to 5 there too

    shelf.heard = "";
    crew.Host().Do([&] {
        shelf.first = 6;
        shelf.first = 7; // only this one is sent
        shelf.first = 7;
        // The books go from atlas to atlas bible, comic atlas bible, comic dictionary bible and at
        // last dictionary bible.
        shelf.books.Add("bible");
        shelf.books.Insert(0, "comic");
        shelf.books.Set(1, "dictionary");
        shelf.books.Set(1, "dictionary"); // the same value again isn't a change
        shelf.books.RemoveAt(0);
        shelf.places.Set(3, "left");
        shelf.places.Set(4, "right");
        shelf.places.Set(3, "top");
        CHECK(shelf.places.Remove(4));
        CHECK(!shelf.places.Remove(9));
        CHECK(shelf.borrowed.Add(8));
        CHECK(!shelf.borrowed.Add(8));
        shelf.borrowed.Clear();
        shelf.borrowed.Add(9);
        shelf.last = "end";
    });
    // In "book 2 1" the 2 is Set and the 1 is the index. A Remove has no new value, and the Clear
    // of the ids comes with a default item, 0.
    std::string collections = "book 0 1 >bible\nbook 1 0 >comic\nbook 2 1 atlas>dictionary\nbook 3 0 comic>\n"
                              "place 0 3 >left\nplace 0 4 >right\nplace 2 3 left>top\nplace 3 4 right>\n"
                              "id 0 8\nid 4 0\nid 0 9\n";
    // The host hears of each write at once. The book count is still 1 because bible is added only
    // later.
    CHECK(shelf.heard == "5>6 beside  and 1 books\n6>7 beside  and 1 books\n" + collections + ">end\n");
    crew.Run(0.1);
    // The client replays each collection change but gets only the latest value of first. That hook
    // runs once last and the books have been read, so it sees "end" and both books.
    CHECK(copy.heard == collections + "5>7 beside end and 2 books\n>end\n");
    CHECK(copy.State() == "7 -1000000000 end | dictionary bible | 3=top #9 ");
    CHECK(copy.State() == shelf.State());

    // A joiner finds the latest contents, including changes from the very frame in which it arrives.
    auto& late = crew.Join();
    // The condition runs before each frame and adds a book each time, so the host's list is still
    // changing when the joiner arrives.
    crew.RunUntil(
        [&] {
            crew.Host().Do([&] { shelf.books.Add("more"); });
            return late.InWorld();
        },
        5);
    crew.Run(0.1);
    CHECK(ShelfOf(late).State() == shelf.State());
    // The joiner's copy starts from the prefab's 5, so the 7 it receives counts as a change.
    // Notices about later books may follow, hence starts_with.
    CHECK(ShelfOf(late).heard.starts_with("5>7 beside end"));
}

namespace {
class Pointer : public NetworkComponent {
    COMPONENT(Pointer, NetworkComponent);

public:
    Sync<Ref<Pointer>> to{this};
    SyncList<Ref<Pointer>> many{this, &Pointer::OnMany};
    SyncMap<int, Ref<Pointer>> named{this};
    int notices = 0;

private:
    void OnMany() { ++notices; }
};
COMPONENT_CLASS(Pointer) {}
}

TEST_CASE("a reference to an object that is spawned later reaches existing clients and joiners alike") {
    TestContent content{
        {"Prefabs/Pointer", R"({"components": {"NetworkIdentity": {"loose": true}, "Pointer": {}}})"}};
    Crew crew(2, content.path);
    crew.Host().Do([] {
        GameObject& original = *Assets::LoadTemplate("Prefabs/Pointer");
        Pointer &first = *Instantiate(original).Get<Pointer>(),
                *second = Instantiate(original).Get<Pointer>();
        first.to = second;
        first.many.Add(&first);
        NetworkServer::Spawn(first.gameObject);
        // The second object isn't spawned for another half second, so clients first get references
        // to an object they don't have.
        first.many.Add(second);
        first.named.Set(7, second);
        CallLater(first.gameObject, 0.5f, [second] { NetworkServer::Spawn(second->gameObject); });
    });
    crew.Run(1);
    crew.Join();
    crew.RunUntil([&] { return crew[2].InWorld(); }, 5);
    for (size_t i = 0; i < 3; ++i)
        crew[i].Do([&] {
            auto all = GameObject::FindAll<Pointer>();
            REQUIRE(all.size() == 2);
            CHECK(all[0]->to == all[1]);
            CHECK(all[0]->many[0] == all[0]);
            CHECK(all[0]->many[1] == all[1]);
            CHECK(*all[0]->named.Find(7) == all[1]);
            // The two Adds make two notices on the host, and the client that was there gets two as
            // well. The joiner reads the finished list in one go, which raises none.
            CHECK(all[0]->notices == (i < 2 ? 2 : 0));
        });
    CHECK(crew.Host().log.empty());

    // Adding a networked component to a spawned object is reported in the log and not thrown, or
    // Do would pass the exception on.
    crew.Host().Do([] { GameObject::Find<Pointer>()->gameObject.Add<Pointer>(); });
    CHECK(crew.Host().Logged("is not networked"));
}

TEST_CASE("a client's own writes stay with it, and values that can't be sent fail where they are written") {
    TestContent content{
        {"Prefabs/Shelf", R"({"components": {"NetworkIdentity": {"loose": true}, "Shelf": {}}})"}};
    Crew crew(2, content.path);
    crew.Host().Do([] { NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Shelf"))); });
    crew.Run(0.1);
    Shelf &shelf = ShelfOf(crew.Host()), &copy = ShelfOf(crew[1]);

    crew[1].Do([&] {
        // A client may write a plain value: it stays there and raises no notice. A collection
        // refuses the change instead.
        copy.last = "mine";
        CHECK_THROWS(copy.books.Add("mine"));
    });
    crew.Run(0.1);
    CHECK(copy.heard == "");
    CHECK(shelf.last == "");
    crew.Host().Do([&] { shelf.last = "ours"; });
    crew.Run(0.1);
    // The old value is the client's own, not the empty one that the host had.
    CHECK(copy.heard == "mine>ours\n");

    crew.Host().Do([&] {
        // Both fail at the write itself. The list then takes "short" and both sides agree, so a
        // failed write leaves nothing behind.
        CHECK_THROWS(shelf.last = std::string(65535, 'x'));
        CHECK_THROWS(shelf.books.Add(std::string(65535, 'x')));
        shelf.books.Add("short");
    });
    crew.Run(0.1);
    CHECK(copy.State() == shelf.State());
}
