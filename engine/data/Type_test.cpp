#include "engine/data/Type.h"

#include "engine/data/Json.h"
#include "engine/data/Wire.h"
#include "engine/math/Curve.h"
#include "engine/math/Ease.h"
#include "engine/math/Gradient.h"
#include "engine/testing/Damage.h"

#include <doctest/doctest.h>

namespace {

enum class Mood : uint8_t { Calm, Cross };
ENUM(Mood);
DESCRIBE_ENUM(Mood, Calm, Cross)

struct Egg {
    std::string name;
    float weight = 1.5f;
    RECORD(Egg);
};
DESCRIBE_RECORD(Egg, name, weight)

struct Nest {
    uint64_t owner = 0;
    Mood mood = Mood::Calm;
    std::vector<Egg> eggs;
    std::optional<Egg> best;
    std::optional<std::vector<int>> marks;
    Vector3 place;
    RECORD(Nest);
};
DESCRIBE_RECORD(Nest, owner, mood, eggs, best, marks, place)

std::vector<uint8_t> Written(const auto& value) {
    WireWriter writer;
    TypeOf<std::decay_t<decltype(value)>>().Write(writer, &value);
    return writer.bytes;
}

template <class T>
T Read(const std::vector<uint8_t>& bytes) {
    WireReader reader(bytes);
    T value;
    TypeOf<T>().Read(reader, &value);
    CHECK(reader.Remaining() == 0);
    return value;
}
using B = std::vector<uint8_t>;
}

TEST_CASE("whole numbers and texts take up the bytes that peers expect") {
    struct {
        uint64_t value;
        B bytes;
    } unsignedCases[] = {{240, {0xF0}},
                         {241, {0xF1, 1}},
                         {2287, {0xF8, 0xFF}},
                         {2288, {0xF9, 0, 0}},
                         {67823, {0xF9, 0xFF, 0xFF}},
                         {67824, {0xFA, 0xF0, 8, 1}},
                         {16777216, {0xFB, 0, 0, 0, 1}},
                         {UINT64_MAX, B(9, 0xFF)}};
    for (auto& [value, bytes] : unsignedCases) {
        CHECK(Written(value) == bytes);
        CHECK(Read<uint64_t>(bytes) == value);
    }
    struct {
        int32_t value;
        B bytes;
    } signedCases[] = {{120, {0xF0}},
                       {-121, {0xF1, 1}},
                       {INT32_MAX, {0xFB, 0xFE, 0xFF, 0xFF, 0xFF}},
                       {INT32_MIN, {0xFB, 0xFF, 0xFF, 0xFF, 0xFF}}};
    for (auto& [value, bytes] : signedCases) {
        CHECK(Written(value) == bytes);
        CHECK(Read<int32_t>(bytes) == value);
    }
    CHECK(Read<uint32_t>({0xF1, 0}) == 240); // a longer form than necessary

    CHECK(Written(std::string("abc")) == B{4, 0, 'a', 'b', 'c'});
    CHECK(Written(std::string()) == B{1, 0});
    CHECK(Written(std::optional<std::string>()) == B{0, 0});
    CHECK(Written(std::vector<int>{5}) == B{2, 10});
    CHECK(Written(std::optional<std::vector<int>>()) == B{0});
    CHECK(Written(std::optional(std::vector<int>())) == B{1});
    CHECK(Written(Vector3Int{1, 2, -3}).size() == 12);

    WireWriter writer;
    writer.Text(std::string(65534, 'x'));
    CHECK_THROWS_AS(writer.Text(std::string(65535, 'x')), WireError);
}

TEST_CASE("a record reads back from its bytes and from its JSON") {
    Nest nest{18446744073709551615u, Mood::Cross, {{"a\n\"b\"", 0.1f}, {"ü", 1e-20f}},
              Egg{"best", 3},        {},          {1, 2, 3}};

    Nest fromWire = Read<Nest>(Written(nest));
    std::string json = ToJson(nest);
    Nest fromJson = FromJson<Nest>(json);
    for (const Nest& copy : {fromWire, fromJson}) CHECK(TypeOf<Nest>().Equal(&copy, &nest));

    CHECK(json ==
          R"({"owner":18446744073709551615,"mood":1,"eggs":[{"name":"a\n\"b\"","weight":0.1},)"
          R"({"name":"ü","weight":1e-20}],"best":{"name":"best","weight":3},"place":{"x":1,"y":2,"z":3}})");
    Nest partial = FromJson<Nest>(R"({"later": {"x": [1]}, "eggs": [{"name": "n"}]})");
    CHECK(partial.eggs[0].weight == 1.5f);
    CHECK(!partial.best);
    Json twice = Json::Parse(R"({"x": 1, "x": 2})"); // the last one counts
    twice.Set("x", 3);
    CHECK(twice["x"].AsInteger() == 3);
    // Invalid text affects nothing but itself.
    CHECK(FromJson<Egg>(ToJson(Egg{"a\xC3(\xFF"})).name == "a\uFFFD(\uFFFD");
}

TEST_CASE("a mistake in a text is reported with its line") {
    auto message = [](std::string_view text) -> std::string {
        try {
            FromJson<Nest>(text, "nest.json");
        } catch (const JsonError& error) {
            return error.what();
        }
        return "";
    };
    CHECK(message("{\n\"owner\": -1\n}") == "nest.json: line 2: expected a number that is not negative");
    CHECK(message("{\n\"mood\": \"Sad\"}") == "nest.json: line 2: 'Sad' is not a Mood; known: Calm, Cross");
    CHECK(message("{\n\"mood\": 2\n}") == "nest.json: line 2: 2 is not a Mood");
    CHECK(message("{\n// a comment\n\"eggs\": [}").starts_with("nest.json:3: "));
}

TEST_CASE("damaged bytes and texts end in an error, never in a crash or a large allocation") {
    Nest nest{7, Mood::Calm, std::vector<Egg>(20, Egg{"egg", 1}), {}, std::vector<int>{1, 2}, {}};
    B whole = Written(nest);
    for (size_t size = 0; size < whole.size(); ++size) {
        WireReader reader(std::span(whole).first(size));
        Nest copy;
        CHECK_THROWS_AS(TypeOf<Nest>().Read(reader, &copy), WireError);
    }
    for (double number : {double(NAN), double(INFINITY), -1e16}) {
        CHECK_THROWS_AS(Read<double>(Written(number)), WireError);
        CHECK_THROWS_AS(Read<float>(Written(float(number))), WireError);
    }
    Damage damage;
    std::string json = ToJson(nest, true);
    std::span text(reinterpret_cast<const uint8_t*>(json.data()), json.size());
    int readable = 0;
    for (int round = 0; round < 20000; ++round) {
        B bytes = damage.Copy(whole), letters = damage.Copy(text);
        WireReader reader(bytes);
        Nest copy;
        try {
            TypeOf<Nest>().Read(reader, &copy);
        } catch (const WireError&) {
        }
        CHECK(copy.mood <= Mood::Cross);
        CHECK(copy.eggs.capacity() <= 1024);
        try {
            copy = FromJson<Nest>({reinterpret_cast<const char*>(letters.data()), letters.size()});
            ++readable;
        } catch (const JsonError&) {
        }
    }
    CHECK(readable > 1000);
    CHECK_THROWS_AS(Json::Parse(std::string(100000, '[')), JsonError);
}

namespace {

struct Swing {
    Curve curve;
    Ease ease = Ease::Linear;
    Gradient glow;
    RECORD(Swing);
};
DESCRIBE_RECORD(Swing, curve, ease, glow)
}

TEST_CASE("curves, eases and gradients can be written in content") {
    Swing swing =
        FromJson<Swing>(R"({"curve": {"keys": [{"outTangent": 4}, {"time": 1, "value": 2}]}, "ease": "Punch",
                                      "glow": {"colors": [{"color": [1, 0, 0]}]}})");
    CHECK(swing.curve.Evaluate(1) == 2);
    CHECK(swing.curve.keys[0].outTangent == 4);
    CHECK(swing.ease == Ease::Punch);
    CHECK(swing.glow.Evaluate(0) == Color(1, 0, 0));
    CHECK(Written(Ease::Punch) == B{32});
}
