#include "game/economy/LocalizedSyncedString.h"

#include "game/words/LocalizationManager.h"
#include "game/words/WorkerName.h"

namespace {
constexpr std::string_view MoneyPrefix = "¤", KeyPrefix = "@";
}

namespace LocalizedSyncedString {

// A player might be called "¤100000". Without its mark, the name is just a name.
Argument::Argument(std::string_view text) : packed(text) {
    std::erase(packed, Separator);
    while (packed.starts_with(MoneyPrefix) || packed.starts_with(KeyPrefix))
        packed.erase(0, packed.starts_with(MoneyPrefix) ? MoneyPrefix.size() : KeyPrefix.size());
}

Argument KeyArg(std::string_view key) { return {Argument::Raw(), std::string(KeyPrefix) + std::string(key)}; }

Argument MoneyArg(int cents) { return {Argument::Raw(), std::string(MoneyPrefix) + std::to_string(cents)}; }

std::string Pack(std::string_view key, std::span<const Argument> arguments) {
    std::string packed(key);
    if (key.empty()) return packed;
    for (const Argument& argument : arguments) packed += Separator + argument.packed;
    return packed;
}

std::string Localize(std::string_view packed, std::string (*writeMoney)(int cents)) {
    size_t separator = packed.find(Separator);
    std::string_view key = packed.substr(0, separator);
    constexpr size_t MostArguments = 16; // far more than any text has, but a host can send anything
    std::vector<FormatArgument> arguments;
    while (separator != packed.npos && arguments.size() < MostArguments) {
        packed.remove_prefix(separator + 1);
        separator = packed.find(Separator);
        std::string_view argument = packed.substr(0, separator);
        std::optional<int32_t> cents;
        if (argument.starts_with(MoneyPrefix)) cents = Parse<int32_t>(argument.substr(MoneyPrefix.size()));
        if (cents)
            arguments.emplace_back(writeMoney(*cents));
        else if (argument.size() > 1 && argument.starts_with(KeyPrefix))
            arguments.emplace_back(LocalizationManager::Get(argument.substr(KeyPrefix.size())));
        else
            arguments.emplace_back(WorkerName::Localize(argument));
    }
    return LocalizationManager::Get(key, arguments);
}
}
