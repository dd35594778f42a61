// What takes long to make, and is always the same for the same key, is kept on this computer for later runs of the
// program: in ~/.cache/eggshift, which may be deleted at any time. What nobody asked for in a month goes by itself.
#pragma once

#include "engine/data/Crypto.h"

#include <functional>

// What `make` gives, now or in an earlier run. The key must cover all that it follows from, its code too. Any thread may
// use this.
Bytes Cached(const std::string& kind, const Digest& key, const std::function<Bytes()>& make);
