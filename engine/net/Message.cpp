#include "engine/net/Message.h"

#include "engine/base/Log.h"

#include <cstdlib>
#include <map>

MessageId RegisterMessage(std::string_view name) {
    static std::map<MessageId, std::string> names;
    MessageId id = HashMessageName(name);
    auto [known, added] = names.emplace(id, name);
    if (!added && known->second != name) {
        LogError("[Message] '{}' and '{}' get the same id on the wire; rename one", known->second, name);
        std::abort();
    }
    return id;
}
