// Amounts of money in whole cents, as the player's language writes them.
#pragma once

#include <cstdint>
#include <string>

namespace Money {
std::string Exact(int cents);        // 2.50
std::string ExactGrouped(int cents); // 1,000.00
std::string Rounded(int cents);      // 1,000; cents are dropped

// For sums made in 64 bits: they stop at the largest amount that can be stored, so nobody's money turns negative.
constexpr int Limit(int64_t cents) {
    return int(cents > INT32_MAX ? INT32_MAX : cents < INT32_MIN ? INT32_MIN : cents);
}
constexpr int Add(int cents, int more) { return Limit(int64_t(cents) + more); }
}
