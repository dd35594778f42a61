#include "engine/base/Hash.h"
#include "engine/base/OrderedSet.h"

#include <doctest/doctest.h>
#include <ranges>

namespace {

std::vector<int> Keys(const auto& container) {
    std::vector<int> keys;
    for (auto& [key, value] : container) keys.push_back(key);
    return keys;
}
}

TEST_CASE("a map keeps the order of insertion through thousands of changes") {
    OrderedMap<int, int> map;
    std::vector<int> order; // what the map must equal
    uint32_t seed = 1;
    for (int i = 0; i < 20000; ++i) {
        int key = int(MixBits(++seed) % 500);
        auto place = std::ranges::find(order, key);
        if (seed % 3 == 0) {
            CHECK(map.Erase(key) == (place != order.end()));
            if (place != order.end()) order.erase(place);
        } else {
            CHECK(map.Add(key, key * 2) == (place == order.end()));
            if (place == order.end()) order.push_back(key);
        }
    }
    CHECK(Keys(map) == order);
    CHECK(map.Size() == order.size());
    for (int key = 0; key < 500; ++key) {
        const int* value = map.Find(key);
        CHECK((value != nullptr) == (std::ranges::find(order, key) != order.end()));
        if (value) CHECK(*value == key * 2);
    }
    OrderedMap copy = map;
    map.Clear();
    CHECK(Keys(copy) == order);
    CHECK(Keys(map).empty());
}

TEST_CASE("entries can come and go while a map is iterated, and references stay valid") {
    OrderedMap<int, int> map;
    for (int i = 0; i < 10; ++i) map[i] = i;
    int& nine = map[9];

    std::vector<int> visited;
    for (auto& [key, value] : map) {
        visited.push_back(key);
        if (key == 2)
            map.Erase(3);
        else if (key == 4)
            map.Erase(key);
        else if (key == 5) {
            for (int i = 100; i < 200; ++i) map[i] = i; // grows several times
            for (int i = 101; i < 200; ++i) map.Erase(i);
            map.Erase(0);
        }
    }
    CHECK(visited == std::vector{0, 1, 2, 4, 5, 6, 7, 8, 9, 100});
    CHECK(&nine == map.Find(9));
    for (auto it = map.begin(); it != map.end(); ++it) map.Clear();
    CHECK(map.Empty());
}

TEST_CASE("strings are found by views, and sets by ranges") {
    OrderedMap<std::string, int> map{{"egg", 1}, {"nest", 2}, {"egg", 3}};
    CHECK(*map.Find(std::string_view("egg shell").substr(0, 3)) == 3);
    CHECK(!map.Contains("shell"));

    OrderedSet<std::string> set{"b", "a", "b"};
    CHECK(!set.Add("a"));
    CHECK(set.Erase("b"));
    CHECK(set.Add("b"));
    std::string joined;
    for (const std::string& text : set) joined += text;
    CHECK(joined == "ab");
    CHECK(std::ranges::find(set, "b") != set.end());
}

TEST_CASE("hashes match the published ones") {
    CHECK(Fnv1a32("") == 0x811C9DC5);
    CHECK(Fnv1a32("foobar") == 0xBF9CF968);
    CHECK(Fnv1a32(u"foobar") == 0xBF9CF968);
    CHECK(Fnv1a32(u"\u0141") == (0x811C9DC5 ^ 0x141) * 0x01000193u);
    CHECK(Fnv1a64("foobar") == 0x85944171F73967E8);
    CHECK(MixBits(1) == 0x688990C0);
}
