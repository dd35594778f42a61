#include "game/words/Money.h"

#include "game/words/LocalizationManager.h"
#include "game/words/Placeholders.h"

namespace {

// The sign comes before the whole pattern, as in "-$2.50".
std::string Compose(int cents, std::string_view figure) {
    return (cents < 0 ? "-" : "") + ReplaceAll(LocalizationManager::Get("Money_Format"), "{0}", figure);
}

int64_t Size(int cents) { return cents < 0 ? -int64_t(cents) : cents; }

std::string Figure(int cents, const char* format) {
    const Culture& culture = LocalizationManager::CurrentCulture();
    return FormatValue(Size(cents) / 100, format, culture) + std::string(culture.decimal) +
           FormatValue(Size(cents) % 100, "D2");
}
}

namespace Money {
std::string Exact(int cents) { return Compose(cents, Figure(cents, "0")); }
std::string ExactGrouped(int cents) { return Compose(cents, Figure(cents, "N0")); }
std::string Rounded(int cents) {
    return Compose(cents, FormatValue(Size(cents) / 100, "N0", LocalizationManager::CurrentCulture()));
}
}
