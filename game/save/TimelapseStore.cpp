#include "game/save/TimelapseStore.h"

#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/data/Files.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <filesystem>

std::string FrameKey::Text() const { return fmt::format("day {} {:02}:00 [{:08x}]", day, hour, uid); }

namespace {

template <class Number>
std::optional<Number> Parse(std::string_view digits, int base) {
    Number number = 0;
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number, base);
    if (error != std::errc() || end != digits.data() + digits.size() || digits.starts_with('-')) return {};
    return number;
}

// For example, "d012" with the letter d returns 12.
std::optional<int> ParseAfter(char letter, std::string_view piece) {
    if (!piece.starts_with(letter)) return {};
    return Parse<int>(piece.substr(1), 10);
}
}

namespace TimelapseStore {

std::string FileName(FrameKey key) {
    std::string name = fmt::format("d{:03}_h{:02}", key.day, key.hour);
    return key.uid ? fmt::format("{}_{:08x}.jpg", name, key.uid) : name + ".jpg";
}

std::optional<FrameKey> TryParse(std::string_view fileName) {
    std::string_view rest = fileName.substr(0, fileName.rfind('.'));
    std::vector<std::string_view> pieces;
    for (size_t end = 0; end != std::string_view::npos; rest.remove_prefix(std::min(end + 1, rest.size())))
        pieces.push_back(rest.substr(0, end = rest.find('_')));
    if (pieces.size() != 2 && pieces.size() != 3) return {};

    std::optional<int> day = ParseAfter('d', pieces[0]), hour = ParseAfter('h', pieces[1]);
    std::optional<uint32_t> uid = pieces.size() == 3 ? Parse<uint32_t>(pieces[2], 16) : 0;
    if (!day || !hour || !uid) return {};
    return FrameKey{*day, *hour, *uid};
}

std::string PathOf(const std::string& folder, FrameKey key) { return folder + "/" + FileName(key); }

uint32_t NewUid() {
    uint8_t bytes[4];
    uint32_t uid = 0;
    while (uid == 0) {
        FillWithSecretBytes(bytes);
        std::memcpy(&uid, bytes, sizeof uid);
    }
    return uid;
}

bool Write(const std::string& folder, FrameKey key, std::span<const uint8_t> jpg) {
    try {
        std::error_code unknown; // then there seems to be endless room
        if (std::filesystem::space(std::filesystem::path(folder).parent_path(), unknown).available <
            roomForWorlds)
            throw FileError("the disk is nearly full");
        ReplaceFile(PathOf(folder, key), jpg);
        return true;
    } catch (const std::exception& error) {
        LogError("[TimelapseStore] Couldn't write {} to '{}': {}", key.Text(), folder, error.what());
        return false;
    }
}

std::optional<Bytes> Read(const std::string& folder, FrameKey key) {
    std::string path = PathOf(folder, key);
    try {
        if (!FileExists(path)) return {};
        return ReadFile(path);
    } catch (const std::exception& error) {
        LogError("[TimelapseStore] Couldn't read '{}': {}", path, error.what());
        return {};
    }
}

std::vector<FrameKey> List(const std::string& folder) {
    std::vector<FrameKey> keys;
    std::error_code error;
    if (!std::filesystem::exists(folder, error)) return keys;
    std::filesystem::directory_iterator entry(folder, error), end;
    for (; !error && entry != end; entry.increment(error)) {
        if (entry->path().extension() != ".jpg") continue;
        if (std::optional<FrameKey> key = TryParse(entry->path().filename().string())) keys.push_back(*key);
    }
    if (error) LogError("[TimelapseStore] Couldn't list '{}': {}", folder, error.message());
    std::sort(keys.begin(), keys.end());
    return keys;
}

void Delete(const std::string& folder, FrameKey key) {
    std::string path = PathOf(folder, key);
    try {
        DeleteFile(path);
    } catch (const std::exception& error) {
        LogError("[TimelapseStore] Couldn't delete '{}': {}", path, error.what());
    }
}

void DeleteFromDay(const std::string& folder, int day) {
    int count = 0;
    for (FrameKey key : List(folder)) {
        if (key.day < day) continue;
        Delete(folder, key);
        ++count;
    }
    if (count > 0)
        LogInfo("[TimelapseStore] '{}': deleted {} picture(s) from day {} on.",
                std::filesystem::path(folder).filename().string(), count, day);
}
}
