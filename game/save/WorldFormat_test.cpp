#include "game/save/WorldFormat.h"

#include "engine/data/Files.h"
#include "game/save/SavePart.h"
#include "game/save/testing/KeptWorld.h"
#include "game/simulations/testing/Colleague.h"

#include <doctest/doctest.h>

namespace {
// Worlds that players might still have: a crew of two saved one in each format.
std::string PathOf(int format) { return fmt::format("game/save/testing/WorldOfFormat{}.json", format); }

const std::string Advice = R"(

Players' worlds have this name, and today's game would lose what stands there. Add a step to the end of s_steps in
game/save/WorldFormat.cpp, which brings their worlds up to date as they are read:

    [](Json& world) { Rename(world, "finance.accounts", "purses"); },  // if it has a different name now
    [](Json& world) { Remove(world, "finance.accounts"); },            // if it is no longer needed

Then run this test again.)";

void ReadStrictly(const Json& world) {
    const auto names = TypeOf<SaveMember>().Names();
    for (const auto& [name, value] : world.GetMembers()) {
        auto member = std::ranges::find(names, name);
        if (member == names.end()) FAIL("a world has no '", name, "'", Advice);
        try {
            SavePart::Of(SaveMember(member - names.begin()))->ReadStrictly(value);
        } catch (const JsonError& error) {
            FAIL("'", name, "': ", std::string(error.what()), Advice);
        }
    }
}

// The first thing that has changed, such as "accounts.0.balance.123456 became 2000"; empty if there is none. New
// things don't matter, and objects might have moved a little.
std::string LossIn(const Json& now, const Json& before) {
    auto below = [](const std::string& name, const Json& now, const Json& before) {
        std::string loss = LossIn(now, before);
        return loss.empty() ? "" : name + "." + loss;
    };
    std::string loss;
    if (before.IsObject() && now.IsObject()) {
        for (const auto& [name, value] : before.GetMembers())
            if (loss.empty() && name != "position" && name != "rotation")
                loss = below(name, now[name], value);
    } else if (before.IsList() && now.IsList() && now.Elements().size() >= before.Elements().size()) {
        for (size_t i = 0; i < before.Elements().size() && loss.empty(); ++i)
            loss = below(std::to_string(i), now.Elements()[i], before.Elements()[i]);
    } else if (now.Dump() != before.Dump()) {
        loss = fmt::format("{:.60} became {:.60}", before.Dump(), now.Dump());
    }
    return loss;
}

// With one line for each part, so that differences are easy to see.
std::string InLines(const Json& world) {
    std::string text;
    for (const auto& [name, value] : world.GetMembers())
        text += fmt::format("{}\n\"{}\":{}", text.empty() ? "{" : ",", name, value.Dump());
    return text + "\n}\n";
}

void WriteWorld(const std::string& path, const std::string& json) {
    Peer writer{{}};
    Peer::Scope scope(writer);
    SaveFile::Current().Write(path, json, 0);
}
}

TEST_CASE("worlds of all formats continue in today's game, and their crews lose nothing") {
    std::string today; // the previous format's world, as it is saved now
    for (int format = 1; format <= WorldFormat::Current(); ++format) {
        CAPTURE(format);
        if (!FileExists(PathOf(format))) {
            ReplaceFile(PathOf(format), AsBytes(today));
            FAIL("This format is new. Commit its world, which has just been made: ", PathOf(format));
        }
        std::string text = ReadTextFile(PathOf(format));
        Json world = WorldFormat::Parse(text);
        ReadStrictly(world);

        KeptFiles files;
        WriteWorld(files.folder / "world_slot0.json", text);
        Colleague::nextId = Colleague::IdOf(1);
        Crew<Colleague> crew(1, "content");
        crew.AwaitWorlds();
        REQUIRE(Save(crew));
        Json now = Json::Parse(ReadWorld(crew.Host()));
        for (const auto& [name, value] : world.GetMembers()) {
            CAPTURE(name);
            if (name != "dayNumber" && name != "playtest" && name != "tips") // time has passed
                REQUIRE(LossIn(now[name], value) == "");
        }
        today = InLines(now);
    }
}

TEST_CASE("steps rename, remove and change what they find, in all elements of lists") {
    Json world = Json::Parse(R"({"day":3,"finance":{"accounts":[{"cents":5,"name":"Ann"},{"cents":7}]}})");
    WorldFormat::Change(world, "finance.accounts.cents",
                        [](const Json& cents) { return Json(cents.AsInteger() * 2); });
    WorldFormat::Rename(world, "finance.accounts.cents", "balance");
    WorldFormat::Remove(world, "finance.accounts.name");
    WorldFormat::Rename(world, "finance.accounts", "purses");
    WorldFormat::Rename(world, "day", "dayNumber");
    WorldFormat::Rename(world, "day.of.nobody", "missing");
    CHECK(world.Dump() == R"({"dayNumber":3,"finance":{"purses":[{"balance":10},{"balance":14}]}})");
}

TEST_CASE("a newer game's world is neither loaded nor overwritten") {
    KeptFiles files;
    Peer peer{{.dataFolder = files.folder.path}};
    Peer::Scope scope(peer);
    SaveSlots& slots = SaveSlots::Current();
    std::string newer = fmt::format(R"({{"format":{}}})", WorldFormat::Current() + 1);
    WriteWorld(SaveSlots::WorldPath(0), newer);
    CHECK(slots.Choose(0) == "Error_WorldNewer");

    WriteWorld(SaveSlots::NightBeforePath(0), newer);
    WriteFile(SaveSlots::WorldPath(0), {}); // damaged, so the night before would be next
    CHECK(slots.Choose(0) == "Error_WorldNewer");
    WriteWorld(SaveSlots::WorldPath(0), "{}"); // from before worlds contained their format
    CHECK(slots.Choose(0) == "");
}

TEST_CASE("if what menus know about a world is damaged, it is rebuilt from the world") {
    KeptFiles files;
    Peer peer{{.dataFolder = files.folder.path}};
    Peer::Scope scope(peer);
    WriteWorld(SaveSlots::WorldPath(0), ReadTextFile(PathOf(1)));
    for (const char* damaged : {"", "{\"day\":5,", R"({"day":5,"balanceCents":190840,"saveVersion":3})"}) {
        WriteFile(SaveSlots::MetaPath(0), AsBytes(std::string_view(damaged)));
        auto meta = SaveSlots::ReadMeta(0);
        CHECK(SaveSlots::IsCompatible(meta));
        CHECK(meta->day == 5);
        CHECK(meta->balanceCents == 124638 + 66202);
        CHECK(ReadTextFile(SaveSlots::MetaPath(0)) == ToJson(*meta));
    }
    WriteFile(SaveSlots::WorldPath(0), {}); // then nobody knows
    DeleteFile(SaveSlots::MetaPath(0));
    CHECK(!SaveSlots::ReadMeta(0));
}
