// What must not leave this machine with a report: where its user's files are, who plays, and keys.
#pragma once

#include <string>
#include <vector>

class PrivateTexts {
public:
    PrivateTexts(); // knows the home folder and the keys in the peer's preferences

    bool Add(std::string text); // such as a player's name; false: it was known
    std::string Scrub(std::string text) const;

private:
    void AddKeysOf(const std::string& url);

    std::string _home;
    std::vector<std::string> _texts; // the longest first, since it may hold others
};
