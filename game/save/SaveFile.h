// The sealed format of all saved worlds and runs: JSON, encrypted, with a tag that shows whether this host wrote it.
// A file whose tag doesn't match counts as foreign, not as unreadable.
//
//     SaveFile file = SaveFile::Current(); // can be used on another thread too
//     file.Write(path, json, SaveFile::LocalHostId());
#pragma once

#include "engine/data/Crypto.h"

#include <string>

class SaveFile {
public:
    struct ReadResult {
        bool ok = false;
        std::string json;
        bool sealedToHost = false; // with the reader's host id and this game's key
        std::string error;         // why `ok` is false
    };

    static SaveFile Current();
    static uint64_t LocalHostId(); // the local Steam user; 0 without Steam

    void Write(const std::string& path, std::string_view json, uint64_t hostId) const; // throws FileError
    ReadResult Read(const std::string& path, uint64_t hostId) const;                   // never throws
    static bool IsLegacyPlainJson(const std::string& path);

private:
    Digest Tag(std::span<const uint8_t> body, uint64_t hostId) const;

    Key256 _encKey, _macKey;
};
