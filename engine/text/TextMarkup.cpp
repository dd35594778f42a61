/*
 * Turns a text with tags into a list of characters, each with the index of the state that applies
 * to it. Parse cuts the text at each "<", ReadTag opens and closes tags in `_open`, and Add
 * appends plain text with the state that State merges from them. What ReadTag refuses ends up as
 * ordinary text. EscapeMarkup prepares a text so that it comes out of the parser as it went in.
 */
#include "engine/text/TextMarkup.h"

#include "engine/data/Colors.h"
#include "engine/data/Format.h"
#include "engine/data/Unicode.h"

#include <algorithm>

namespace {

// "0.6em" and "60%" are shares of the text's size, "12" and "12px" are pixels and come out negative.
std::optional<float> ReadLength(std::string_view text) {
    bool em = text.ends_with("em"), percent = text.ends_with("%");
    if (em || text.ends_with("px")) text.remove_suffix(2);
    if (percent) text.remove_suffix(1);
    std::optional<float> value = Parse<float>(text);
    if (!value) return std::nullopt;
    return em ? *value : percent ? *value / 100 : -*value;
}

std::optional<TextAlign> ReadAlign(std::string_view text) {
    if (text == "left") return TextAlign::Left;
    if (text == "center") return TextAlign::Center;
    if (text == "right") return TextAlign::Right;
    return std::nullopt;
}

// The value after `key=`, without its quotes; empty if the tag doesn't have the key.
std::string_view Attribute(std::string_view tag, std::string_view key) {
    size_t at = tag.find(key);
    if (at == tag.npos || at + key.size() >= tag.size() || tag[at + key.size()] != '=') return {};
    std::string_view value = tag.substr(at + key.size() + 1);
    if (value.starts_with('"')) {
        value.remove_prefix(1);
        return value.substr(0, value.find('"'));
    }
    return value.substr(0, value.find(' '));
}

class Parser {
public:
    MarkedText result;

    // There is a plain state from the start, so that Add can look at the last one.
    explicit Parser(bool readTags) : _readTags(readTags) { result.states.emplace_back(); }

    void Parse(std::string_view text) {
        constexpr size_t LongestTag = 300;
        while (!text.empty()) {
            size_t begin = _readTags ? text.find('<') : text.npos;
            Add(text.substr(0, begin));
            if (begin == text.npos) return;
            // The limit keeps a text with many "<" and no ">" from being searched to its end for
            // each of them.
            size_t end = text.substr(0, begin + LongestTag).find('>', begin);
            if (end != text.npos && ReadTag(text.substr(begin + 1, end - begin - 1))) {
                text.remove_prefix(end + 1);
            } else { // an ordinary "<"
                // Only the sign itself is passed, so a tag right behind it, as in
                // "<<color=#FF0000>", is still read.
                Add("<");
                text.remove_prefix(begin + 1);
            }
        }
    }

private:
    void Add(std::string_view text) {
        if (text.empty()) return;
        // Compares with the last state only: plain, red and plain again make three states. Tags
        // without text between them add none.
        if (MarkupState state = State(); result.states.back() != state) result.states.push_back(state);
        for (char32_t character : ToUtf32(text))
            result.characters.push_back({character, int(result.states.size()) - 1});
    }

    bool ReadTag(std::string_view tag) {
        // Has to come first: within noparse, the next line turns down every other tag, another
        // noparse included.
        if (tag == "/noparse" && _literal) return _literal = false, true;
        if (_literal) return false;
        if (tag == "noparse") return _literal = true;

        if (tag.starts_with('/')) return Close(tag.substr(1));
        size_t equals = tag.find('=');
        if (equals == tag.npos) return false;
        std::string_view name = tag.substr(0, equals), value = tag.substr(equals + 1);
        if (value.starts_with('"') && value.ends_with('"') && value.size() > 1)
            value = value.substr(1, value.size() - 2);

        MarkupState set;
        if (name == "color") set.color = ParseColor(value);
        if (name == "mark") set.mark = ParseColor(value);
        if (name == "mspace") set.monospace = ReadLength(value);
        if (name == "line-height") set.lineHeight = ReadLength(value);
        if (name == "align") set.align = ReadAlign(value);
        // Still empty if the name is unknown or the value can't be read; the tag then shows as
        // text.
        if (set != MarkupState()) {
            _open.emplace_back(name, set);
            return true;
        }
        if (tag.starts_with("sprite")) {
            result.sprites.push_back({std::string(Attribute(tag, "sprite")),
                                      std::string(Attribute(tag, "name")), Attribute(tag, "tint") == "1"});
            Add("\xEF\xBF\xBC"); // the character that stands for an object
            // Add has just appended exactly one character, so the last one is the sprite's.
            result.characters.back().sprite = int(result.sprites.size()) - 1;
            return true;
        }
        return false;
    }

    // Ends the innermost tag of that name; the value of the one around it applies again.
    bool Close(std::string_view name) {
        for (const char* known : {"color", "mark", "mspace", "line-height", "align"}) {
            if (name != known) continue;
            auto last = std::find_if(_open.rbegin(), _open.rend(),
                                     [&](const auto& tag) { return tag.first == name; });
            // The base of a reverse iterator is one element further on, so `next` is needed to hit
            // the tag itself. The others stay open, so tags may overlap. If none of that name is
            // open, the closing tag just disappears.
            if (last != _open.rend()) _open.erase(std::next(last).base());
            return true;
        }
        return false;
    }

    MarkupState State() const {
        MarkupState state;
        // Goes from the outermost tag to the innermost, so the inner value wins. Each property is
        // on its own: a colour inside an alignment leaves that as it is.
        for (const auto& [name, set] : _open) {
            if (set.color) state.color = set.color;
            if (set.mark) state.mark = set.mark;
            if (set.monospace) state.monospace = set.monospace;
            if (set.lineHeight) state.lineHeight = set.lineHeight;
            if (set.align) state.align = set.align;
        }
        return state;
    }

    bool _readTags;
    bool _literal = false;
    std::vector<std::pair<std::string_view, MarkupState>> _open;
};
}

MarkedText ParseMarkup(std::string_view text, bool readTags) {
    Parser parser(readTags);
    parser.Parse(text);
    return std::move(parser.result);
}

std::string EscapeMarkup(std::string_view text) {
    std::string escaped;
    // Each "<" gets its own pair. A closing noparse in the text can't end the escaping, because
    // its "<" has already been read as a literal one.
    for (char c : text) escaped += c == '<' ? std::string("<noparse><</noparse>") : std::string(1, c);
    return escaped;
}
