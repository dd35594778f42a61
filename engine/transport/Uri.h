// A server's address, as text such as "kcp://192.168.1.5:7777".
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct Uri {
    std::string scheme;
    std::string host;
    int port = 0; // 0: not specified

    std::string Text() const;
    static std::optional<Uri> Parse(std::string_view text);

    bool operator==(const Uri&) const = default;
};
