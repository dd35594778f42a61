// What one can type behind ./play.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct Options {
    bool help = false;
    bool headless = false;
    double seconds = 0; // 0: until someone quits
    bool host = false;  // for the local network
    std::string join;   // an address, or "lan" for the first game found
    std::string picture, view = "hall";
    std::string platform, user, circle; // a folder that stands in for the players' platform, and who plays
    std::vector<std::string> switches;  // start switches that the game itself reads

    bool isBack = false; // started anew by itself, since another's world brought it down

    static const char* Usage();
    std::vector<std::string> ToComeBack() const; // the arguments for that
};

// None, and the reason in `error`, for something that is no option.
std::optional<Options> ParseOptions(const std::vector<std::string>& arguments, std::string& error);
