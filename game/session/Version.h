// The application's version text. Peers play together only when theirs are equal. That of the whole program ends in
// a fingerprint of its code and content (app/Fingerprint.h).
#pragma once

#include <string>

const std::string& ApplicationVersion();
void SetApplicationVersion(std::string version);
