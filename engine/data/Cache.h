// Keeps results that take long to make, and are always the same for the same key, on this computer for later
// runs of the program: in ~/.cache/eggshift, which can be deleted at any time. Results that nobody has asked
// for in a month are removed.
#pragma once

#include "engine/data/Crypto.h"

#include <functional>

// What `make` returns, now or in an earlier run. The key must cover everything that the result depends on,
// including the code. Can be called on any thread.
Bytes Cached(const std::string& kind, const Digest& key, const std::function<Bytes()>& make);
