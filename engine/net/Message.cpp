#include "engine/net/Message.h"

#include "engine/base/Log.h"

#include <cstdlib>
#include <map>

static std::map<MessageId, std::string>& Names() {
    static std::map<MessageId, std::string> names;
    return names;
}

MessageId RegisterMessage(std::string_view name) {
    MessageId id = HashMessageName(name);
    auto [known, added] = Names().emplace(id, name);
    if (!added && known->second != name) {
        LogError("[Message] '{}' and '{}' get the same id on the wire; rename one", known->second, name);
        std::abort();
    }
    return id;
}

bool IsMessage(MessageId id) { return Names().contains(id); }

std::string NameOfMessage(MessageId id) {
    auto known = Names().find(id);
    return known == Names().end() ? fmt::format("message {:04x}", id) : known->second;
}
