#include "app/Fingerprint.h"

#include "engine/data/Crypto.h"
#include "engine/data/Files.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <span>
#include <vector>

namespace fs = std::filesystem;

// Editors and people leave other files there, which make no difference.
static bool IsRead(const fs::path& path) {
    static const std::set<fs::path> kinds{".json", ".csv", ".png", ".bytes", ".ogg", ".wav"};
    bool isHidden = ("/" + path.generic_string()).find("/.") != std::string::npos;
    return !isHidden && kinds.contains(path.extension());
}

std::string Fingerprint(std::string_view sourceSum, const std::string& contentFolder) {
    std::vector<std::string> paths;
    for (const auto& entry : fs::recursive_directory_iterator(contentFolder)) {
        fs::path path = entry.path().lexically_relative(contentFolder);
        if (entry.is_regular_file() && IsRead(path)) paths.push_back(path.generic_string());
    }
    std::ranges::sort(paths);

    std::string sums(sourceSum);
    for (const std::string& path : paths) {
        Digest sum = Sha256(ReadFile(contentFolder + "/" + path));
        sums.append(path).append(sum.begin(), sum.end());
    }
    constexpr std::string_view letters = "abcdefghijkmnpqrstuvwxyz23456789"; // without easily confused ones
    Digest all = Sha256(AsBytes(sums));
    std::string fingerprint;
    for (uint8_t byte : std::span(all).first(6)) fingerprint += letters[byte % letters.size()];
    return fingerprint;
}
