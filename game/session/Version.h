// The application's version. Peers can only play together if theirs are equal. The whole program's version ends in a
// fingerprint of its code and content (app/Fingerprint.h).
#pragma once

#include <string>

const std::string& ApplicationVersion();
void SetApplicationVersion(std::string version);
