// Changing the language during a game updates every text.
#include "engine/data/Files.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizationTable.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>
#include <map>
#include <set>

static bool HoldsEnglishMoney(const std::string& text) {
    size_t sign = text.find('$');
    return sign != text.npos && text[sign + 1] >= '0' && text[sign + 1] <= '9';
}

TEST_CASE("no text stays in the old language") {
    LocalizationTable table;
    table.Load(ReadTextFile("content/Data/lang.csv"));
    int english = table.Column("ENGLISH"), german = table.Column("GERMAN");
    std::map<std::string, std::string> other;
    for (auto& [key, row] : table.Rows())
        if (row[size_t(english)].size() > 3 && row[size_t(english)] != row[size_t(german)] &&
            !row[size_t(german)].empty())
            other[row[size_t(english)]] = key;
    PlayerCrew crew(2);
    for (int who : {0, 1}) {
        PlayingMember& member = crew[size_t(who)];
        if (who == 0) member.BeginShift();
        crew.Run(3);
        member.Do([] { LocalizationManager::Instance()->SetLanguage("ENGLISH"); });
        crew.Run(2);
        member.Do([] { LocalizationManager::Instance()->SetLanguage("GERMAN"); });
        crew.Run(2);
        member.Do([&] {
            std::set<std::string> stale;
            for (UiText* text : GameObject::FindAll<UiText>()) {
                const auto* label = text->gameObject.Get<LocalizedText>();
                if (label && label->Id() == "Info_FriendCame") continue; // contains a name, for a few seconds
                if (text->IsActive() && HoldsEnglishMoney(*text->text))
                    stale.insert(fmt::format("{} '{}'", text->gameObject.name, *text->text));
                auto found = other.find(*text->text);
                if (found == other.end())
                    for (auto it = other.begin(); it != other.end() && found == other.end(); ++it) {
                        size_t open = it->first.find('{');
                        if (open == std::string::npos || open < 4) continue;
                        std::string ending = it->first.substr(it->first.rfind('}') + 1);
                        if (text->text->starts_with(it->first.substr(0, open)) &&
                            text->text->ends_with(ending))
                            found = it;
                    }
                if (found != other.end() && text->IsActive())
                    stale.insert(
                        fmt::format("{}/{} '{}' ({})",
                                    text->transform.Parent() ? text->transform.Parent()->gameObject.name : "",
                                    text->gameObject.name, *text->text, found->second));
            }
            for (auto& each : stale) MESSAGE(who, " ", each);
            CHECK(stale.empty());
        });
    }
}
