// The command-line options of ./play
#pragma once

#include <optional>
#include <string>
#include <vector>

struct Options {
    bool help = false;
    bool headless = false;
    double seconds = 0; // 0: until someone quits
    bool host = false;  // on the local network
    std::string join;   // an address, or "lan" for the first game found
    std::string picture, view = "hall";
    std::string platform, user, circle; // a folder that stands in for the players' platform, and who is playing
    std::vector<std::string> switches;  // start switches that the game itself reads

    bool isBack = false; // restarted itself after somebody else's world brought it down

    static const char* Usage();
    std::vector<std::string> ToComeBack() const; // the arguments for that restart
};

// Empty if something isn't an option, with the reason in `error`
std::optional<Options> ParseOptions(const std::vector<std::string>& arguments, std::string& error);
