// What must not leave this machine in a report: where its user's files are, who is playing, and keys.
#pragma once

#include <string>
#include <vector>

class PrivateTexts {
public:
    PrivateTexts(); // knows the home folder and the keys in the peer's preferences

    bool Add(std::string text); // such as a player's name; false if it was already known
    std::string Scrub(std::string text) const;

private:
    void AddKeysOf(const std::string& url);

    std::string _home;
    std::vector<std::string> _texts; // the longest first, since they can contain others
};
