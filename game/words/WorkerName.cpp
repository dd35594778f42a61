#include "game/words/WorkerName.h"

#include "engine/data/Format.h"
#include "game/words/LocalizationManager.h"

static constexpr char NumberMark = '\x1E'; // names that players choose have no control characters

namespace WorkerName {

std::string Numbered(int64_t number) { return NumberMark + std::to_string(number); }

std::string Localize(std::string_view name) {
    std::optional<int64_t> number;
    if (name.starts_with(NumberMark)) number = Parse<int64_t>(name.substr(1));
    return number ? LocalizationManager::Get("Player_DefaultName", {*number}) : std::string(name);
}
}
