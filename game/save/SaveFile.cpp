#include "game/save/SaveFile.h"

#include "engine/data/Files.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"
#include "game/services/LocalPlayerIdentity.h"

#include <algorithm>
#include <optional>

namespace {
constexpr std::string_view Magic = "DRV1";
constexpr size_t IvLength = 16, TagLength = 32, HeadLength = Magic.size() + IvLength;
constexpr size_t ShortestFile = HeadLength + 16 + TagLength;

PeerLocal<std::optional<SaveFile>> s_current;

bool HasMagic(std::span<const uint8_t> file) { return AsText(file).starts_with(Magic); }

bool LooksLikeJson(std::span<const uint8_t> file) {
    std::string_view text = AsText(file);
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    size_t begin = text.find_first_not_of(" \t\r\n");
    return begin != text.npos && text[begin] == '{';
}

// Takes the same time wherever they differ.
bool FixedTimeEquals(std::span<const uint8_t> a, std::span<const uint8_t> b) {
    uint8_t difference = 0;
    for (size_t i = 0; i < a.size(); ++i) difference |= a[i] ^ b[i];
    return difference == 0;
}
}

SaveFile SaveFile::Current() {
    std::optional<SaveFile>& current = *s_current;
    if (!current) {
        std::string file = Peer::Current().options.contentFolder + "/Settings/Save.json";
        std::string material =
            Assets::InFile(file, [&] { return Json::Load(file)["keyMaterial"].AsText(); });
        current.emplace();
        current->_encKey = Sha256(AsBytes(material + "|enc"));
        current->_macKey = Sha256(AsBytes(material + "|mac"));
    }
    return *current;
}

uint64_t SaveFile::LocalHostId() { return LocalPlayerIdentity::GetSteamId(); }

Digest SaveFile::Tag(std::span<const uint8_t> body, uint64_t hostId) const {
    uint8_t host[8];
    for (int i = 0; i < 8; ++i) host[i] = uint8_t(hostId >> 8 * i);
    return HmacSha256(_macKey, {body, host});
}

void SaveFile::Write(const std::string& path, std::string_view json, uint64_t hostId) const {
    CipherStart start;
    FillWithSecretBytes(start);
    // Damage to `start` would change the same bytes at the beginning of the text without being noticed, so these are
    // blanks.
    Bytes text = Encrypt(_encKey, start, AsBytes(std::string(IvLength, ' ').append(json)));

    Bytes file(Magic.begin(), Magic.end());
    file.reserve(HeadLength + text.size() + TagLength);
    file.insert(file.end(), start.begin(), start.end());
    file.insert(file.end(), text.begin(), text.end());
    Digest tag = Tag(file, hostId);
    file.insert(file.end(), tag.begin(), tag.end());
    ReplaceFile(path, file);
}

SaveFile::ReadResult SaveFile::Read(const std::string& path, uint64_t hostId) const {
    auto fail = [](std::string error) { return ReadResult{.error = std::move(error)}; };
    Bytes file;
    try {
        file = ReadFile(path);
    } catch (const std::exception& error) {
        return fail(fmt::format("couldn't read the file ({})", error.what()));
    }
    if (!HasMagic(file))
        return fail(LooksLikeJson(file) ? "unencrypted save from an older version" : "not a save file");
    if (file.size() < ShortestFile) return fail("the file is truncated");

    std::span<const uint8_t> body = std::span(file).first(file.size() - TagLength);
    bool sealed = FixedTimeEquals(Tag(body, hostId), std::span(file).last(TagLength));
    CipherStart start;
    std::copy_n(body.begin() + Magic.size(), IvLength, start.begin());
    try {
        Bytes text = Decrypt(_encKey, start, body.subspan(HeadLength));
        std::string_view json = AsText(text);
        if (json.size() > IvLength && json[IvLength] == '{') json.remove_prefix(IvLength); // not in old files
        return {.ok = true, .json = std::string(json), .sealedToHost = sealed};
    } catch (const DataError&) {
        return fail("the file is damaged or has been edited");
    }
}

bool SaveFile::IsLegacyPlainJson(const std::string& path) {
    try {
        Bytes file = ReadFile(path);
        return !HasMagic(file) && LooksLikeJson(file);
    } catch (const std::exception&) {
        return false;
    }
}
