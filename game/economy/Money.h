// Amounts of money, whole numbers of cents, as the player's language writes them.
#pragma once

#include <string>

namespace Money {
std::string Exact(int cents);        // 2.50
std::string ExactGrouped(int cents); // 1,000.00
std::string Rounded(int cents);      // 1,000; cents are dropped
}
