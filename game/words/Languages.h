// The languages that the game comes in.
#pragma once

#include <span>
#include <string_view>

struct Language {
    std::string_view id;      // the column in the table of texts
    std::string_view culture; // how it writes numbers
    std::string_view nativeName;
    std::string_view steamName;
    std::string_view sibling;    // used where this one has no text
    std::string_view systemCode; // of the system's language setting, such as "de"; "" if another has it

    static std::span<const Language> All(); // the debug language comes last
    static const Language* Find(std::string_view id);
    static const Language* FindSteam(std::string_view steamName);
};

constexpr std::string_view PseudoLanguage = "PSEUDO"; // lengthens the English texts, to test layouts
std::string Pseudolocalize(std::string_view text);

// The system's language, if the game has it.
std::string_view SystemLanguage();
