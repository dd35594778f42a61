// Damaged copies of real data, for readers that must cope with anything from outside: some bytes altered, the
// end cut off or lengthened, now and then nothing but noise. The same seed does the same damage.
#pragma once

#include <cstdint>
#include <random>
#include <span>
#include <vector>

class Damage {
public:
    explicit Damage(uint32_t seed = 1) : _random(seed) {}

    std::vector<uint8_t> Copy(std::span<const uint8_t> data) {
        std::vector<uint8_t> copy(data.begin(), data.end());
        if (Any(8) == 0)
            for (uint8_t& byte : copy) byte = uint8_t(_random());
        for (size_t i = Any(4); i > 0 && !copy.empty(); --i) copy[Any(copy.size())] = uint8_t(_random());
        if (Any(3) == 0) copy.resize(Any(copy.size() + 3));
        return copy;
    }
    size_t Any(size_t count) { return _random() % count; } // below `count`

private:
    std::mt19937 _random;
};
