#include "game/words/LocalizedFormat.h"

#include "game/words/LocalizationManager.h"
#include "game/words/Placeholders.h"

namespace {
std::string Amount(std::string_view key, float value, std::string_view format) {
    return ReplaceAll(LocalizationManager::Get(key), "{0}",
                      FormatValue(value, format, LocalizationManager::CurrentCulture()));
}
}

namespace LocalizedFormat {
std::string Percent(float value, std::string_view format) { return Amount("Format_Percent", value, format); }
std::string Meters(float value, std::string_view format) { return Amount("Format_Meters", value, format); }
std::string Seconds(float value, std::string_view format) { return Amount("Format_Seconds", value, format); }
std::string Degrees(float value, std::string_view format) {
    return FormatValue(value, format, LocalizationManager::CurrentCulture()) + "°";
}

std::string List(std::span<const std::string> items) {
    std::string result;
    std::string pattern = LocalizationManager::Get("Format_List");
    for (size_t i = 0; i < items.size(); ++i) {
        // The item goes in last, so that its own braces stay as they are.
        size_t second = pattern.find("{1}");
        if (i == 0)
            result = items[0];
        else if (second == pattern.npos)
            result = ReplaceAll(pattern, "{0}", result);
        else
            result = ReplaceAll(pattern.substr(0, second), "{0}", result) + items[i] +
                     ReplaceAll(pattern.substr(second + 3), "{0}", result);
    }
    return result;
}
}
