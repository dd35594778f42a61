#include "engine/data/Files.h"

#include "engine/base/Log.h"
#include "engine/data/Machine.h"
#include "engine/data/Preferences.h"

#include <atomic>
#include <chrono>
#include <csignal>
#include <doctest/doctest.h>
#include <filesystem>
#include <fmt/format.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

// A folder that is removed with the test.
struct Folder {
    std::string path = std::filesystem::temp_directory_path() / fmt::format("eggshift-files-{}", getpid());
    ~Folder() { std::filesystem::remove_all(path); }
    std::string operator/(const char* name) const { return path + "/" + name; }
};
}

TEST_CASE("a file is replaced as a whole, and a failure keeps the old one") {
    Folder folder;
    std::string path = folder / "deep/er/save.json";
    CHECK(!FileExists(path));
    CHECK_THROWS_AS(ReadFile(path), FileError);
    ReplaceFile(path, AsBytes("first, longer"));
    ReplaceFile(path, AsBytes("second"));
    CHECK(ReadTextFile(path) == "second");
    CHECK(!FileExists(path + ".tmp"));

    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    rlimit small{.rlim_cur = 100, .rlim_max = usual.rlim_max}; // as on an almost full disk
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    CHECK_THROWS_AS(ReplaceFile(path, Bytes(200)), FileError);
    setrlimit(RLIMIT_FSIZE, &usual);
    CHECK(ReadTextFile(path) == "second");
    CHECK(!FileExists(path + ".tmp"));

    std::filesystem::create_directory(path + ".tmp"); // in the way
    CHECK_THROWS_AS(ReplaceFile(path, AsBytes("third")), FileError);
    CHECK(ReadTextFile(path) == "second");
    CHECK(DeleteFile(path));
    CHECK(!DeleteFile(path));

    WriteFile(path, {}); // a file that isn't ours takes no memory
    std::filesystem::resize_file(path, size_t(1) << 40);
    CHECK_THROWS_AS(ReadFile(path), FileError);
}

TEST_CASE("whoever uses a file waits for the work on it, which runs in order") {
    Folder folder;
    std::string path = folder / "record";
    std::atomic<int> running = 0;
    for (int i = 0; i < 20; ++i) {
        WorkOnFile(path, [&, i] {
            CHECK(++running == 1);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            ReplaceFile(path, AsBytes(std::to_string(i))); // doesn't wait for itself
            --running;
        });
    }
    CHECK(ReadTextFile(folder / "./record") == "19");
    WorkOnFile(path, [&] { ReplaceFile(path, AsBytes("late")); });
    CHECK(DeleteFile(path));
    CHECK(!FileExists(path));
}

TEST_CASE("preferences outlive their object once flushed") {
    Folder folder;
    std::string path = folder / "preferences.json";
    {
        Preferences preferences(path);
        preferences.Set("id", "\"ü\n");
        preferences.Set("gone", "x");
        preferences.Erase("gone");
        CHECK(preferences.Flush());
        preferences.Set("id", "never flushed");
    }
    Preferences preferences(path);
    REQUIRE(preferences.Find("id"));
    CHECK(*preferences.Find("id") == "\"ü\n");
    CHECK(!preferences.Find("gone"));
    CHECK(Preferences("").Flush());
    {
        LogListener quiet([](LogLevel, std::string_view) {});
        ReplaceFile(folder / "full", AsBytes("")); // where a folder should be
        Preferences late(folder / "full/preferences.json");
        late.Set("id", "7");
        CHECK_FALSE(late.Flush());
        DeleteFile(folder / "full");
        std::filesystem::create_directory(folder / "full");
    }
    CHECK(Preferences(folder / "full/preferences.json").Find("id"));

    ReplaceFile(path, AsBytes("{broken"));
    LogListener quiet([](LogLevel, std::string_view) {});
    Preferences fresh(path);
    REQUIRE(fresh.Find("id")); // from the copy
    CHECK(fresh.Flush());
    // A flush doesn't overwrite anything that may still be needed.
    CHECK(ReadTextFile(path + ".corrupt") == "{broken");
}

TEST_CASE("two programs keep each other's preferences") {
    Folder folder;
    std::string path = folder / "preferences.json";
    std::filesystem::create_directory(folder.path);
    Preferences one(path), other(path);
    one.Set("address", "10.0.0.1");
    one.Set("gone", "x");
    one.SetGuarded("key", "secret");
    CHECK(one.Flush());
    other.Set("day", "3");
    CHECK(other.Flush());
    one.Erase("gone");
    CHECK(one.Flush());
    other.Update([&] {
        CHECK(!other.Find("gone"));
        other.Set("day", *other.Find("day") + "0");
    });
    for (const char* file : {"preferences.json", "preferences.json.copy"}) {
        Preferences now(folder / file);
        CHECK(!now.Find("gone"));
        for (auto [name, value] : {std::pair("address", "10.0.0.1"), {"day", "30"}, {"key", "secret"}}) {
            REQUIRE(now.Find(name));
            CHECK(*now.Find(name) == value);
        }
    }

    // What one of them can't read any more, it still knows.
    LogListener quiet([](LogLevel, std::string_view) {});
    for (const char* damage : {"{broken", R"({"key": "secre", "key.sum": "x"})"}) {
        for (const char* file : {"preferences.json", "preferences.json.copy"})
            ReplaceFile(folder / file, AsBytes(damage));
        other.Set("day", "31");
        CHECK(other.Flush());
        CHECK(*Preferences(path).Find("key") == "secret");
    }
}

TEST_CASE("the machine describes itself") {
    const Machine& machine = Machine::This();
    CHECK(machine.system.find("Linux") != std::string::npos);
    CHECK(!machine.processor.empty());
    CHECK(machine.memoryMB > 100);
}
