#include "game/input/ControlGlyphs.h"

#include "engine/objects/Peer.h"
#include "game/input/InputPromptHelper.h"
#include "game/input/PlayerInputActions.h"

#include <map>
#include <regex>

static PeerLocal<std::unique_ptr<PlayerInputActions>> s_actions;

const InputAction* ControlGlyphs::Find(std::string_view name) {
    static const std::map<std::string, std::string> others{{"primary", "LeftHandUse"},
                                                           {"secondary", "RightHandUse"},
                                                           {"drop", "DropItem"},
                                                           {"exit", "ExitStation"},
                                                           {"interact", "Interact"},
                                                           {"sprint", "Sprint"},
                                                           {"jump", "Jump"}};
    if (!*s_actions) *s_actions = std::make_unique<PlayerInputActions>();
    std::string lower(name);
    for (char& letter : lower) letter = char(std::tolower(uint8_t(letter)));
    auto other = others.find(lower);
    return (*s_actions)
        ->asset.FindAction("Gameplay/" + (other == others.end() ? std::string(name) : other->second));
}

std::string ControlGlyphs::Substitute(const std::string& text, bool icons) {
    // Without a limit, a host could send a name whose end is too far away, as the search uses stack space for each
    // letter.
    static const std::regex token(R"(\{key:(\w{1,40})(:outline)?\})", std::regex::icase);
    if (text.find('{') == std::string::npos) return text;
    std::string result;
    auto end = text.cbegin();
    for (std::sregex_iterator it(text.begin(), text.end(), token), last; it != last; ++it) {
        const std::smatch& match = *it;
        result.append(end, match[0].first);
        end = match[0].second;
        const InputAction* action = Find(match[1].str());
        if (action && icons)
            result += InputPromptHelper::GetGlyph(*action, match[2].matched);
        else
            result += "[" + (action ? InputPromptHelper::GetBinding(*action) : match[1].str()) + "]";
    }
    return result.append(end, text.cend());
}

std::string ControlGlyphs::Prompt(std::string_view action, std::string_view labelKey) {
    return InputPromptHelper::Prompt(*Find(action), labelKey);
}
