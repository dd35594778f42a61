#include "engine/transport/Uri.h"

#include <charconv>
#include <fmt/format.h>

std::string Uri::Text() const {
    return port ? fmt::format("{}://{}:{}", scheme, host, port) : fmt::format("{}://{}", scheme, host);
}

std::optional<Uri> Uri::Parse(std::string_view text) {
    size_t mark = text.find("://");
    if (mark == 0 || mark == std::string_view::npos) return std::nullopt;
    Uri uri;
    uri.scheme = text.substr(0, mark);
    text.remove_prefix(mark + 3);
    text = text.substr(0, text.find('/'));

    size_t colon = text.find(':');
    uri.host = text.substr(0, colon);
    if (uri.host.empty()) return std::nullopt;
    if (colon == std::string_view::npos) return uri;
    text.remove_prefix(colon + 1);
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), uri.port);
    if (error != std::errc() || end != text.data() + text.size() || uri.port < 1 || uri.port > 65535) {
        return std::nullopt;
    }
    return uri;
}
