// Six letters and digits that distinguish one state of the game from the next: its code and its content. What peers
// send each other depends on both, so the version that they compare ends with these.
#pragma once

#include <string>
#include <string_view>

const char* SourceSum(); // of the code, from cmake/source-sum

// Reads the content here, as it can change without a build.
std::string Fingerprint(std::string_view sourceSum, const std::string& contentFolder);
