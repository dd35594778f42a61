// Six letters that tell one state of the game from the next: its code and its content. What peers send each other
// follows from both, so the version that they compare ends in it.
#pragma once

#include <string>
#include <string_view>

const char* SourceSum(); // of the code, from cmake/source-sum

// The content is read here, since it may change without a build.
std::string Fingerprint(std::string_view sourceSum, const std::string& contentFolder);
