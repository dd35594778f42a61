// The application's version text. Peers play together only when theirs are equal.
#pragma once

#include <string>

const std::string& ApplicationVersion();
void SetApplicationVersion(std::string version); // for tests of what other versions meet
