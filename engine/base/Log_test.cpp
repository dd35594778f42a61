#include "engine/base/Log.h"

#include <doctest/doctest.h>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <unistd.h>

TEST_CASE("each run has its own log file, and the previous one is kept") {
    std::string folder = std::filesystem::temp_directory_path() / fmt::format("eggshift-log-{}", getpid());
    for (const char* run : {"first", "second", "third"}) {
        SetLogFile(folder + "/logs/game.log");
        LogWarning("[Log_test] {} run", run);
    }
    auto line = [&](const char* name) {
        std::ifstream file(folder + "/logs/" + name);
        std::string text;
        std::getline(file, text);
        return text;
    };
    CHECK(line("game.log") == "warning: [Log_test] third run");
    CHECK(line("game-prev.log") == "warning: [Log_test] second run");

    SetLogFile(folder + "/logs/game.log");
    LogWarning("Zoë\t\x1B[2J\x7F\xC2\x9B"); // it would clear the terminal
    CHECK(line("game.log") == "warning: Zoë\t?[2J???");

    int console = dup(2), full = open("/dev/full", O_WRONLY); // a closed terminal fails in the same way
    dup2(full, 2);
    SetLogFile("/dev/null/game.log"); // this fails, and says so
    SetLogFile(folder + "/logs/game.log");
    LogWarning("still here");
    dup2(console, 2);
    CHECK(line("game.log") == "warning: still here");

    std::string much(1 << 20, 'x');
    for (int i = 0; i < 80; ++i) LogInfo("{}", much);
    LogInfo("the last");
    CHECK(std::filesystem::file_size(folder + "/logs/game.log") < 40 << 20);
    CHECK(line("game.log") == much);

    int file = open((folder + "/console").c_str(), O_CREAT | O_WRONLY, 0600);
    dup2(file, 2);
    for (int i = 0; i < 80; ++i) LogWarning("{}", much);
    dup2(console, 2);
    CHECK(std::filesystem::file_size(folder + "/console") < 40 << 20);
    std::filesystem::remove_all(folder);
}
