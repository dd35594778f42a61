// The one sealed format of saved worlds and runs: JSON, encrypted, with a tag that tells whether this host has
// written it. A tag that does not fit makes a file foreign, not unreadable.
//
//     SaveFile file = SaveFile::Current(); // may also be used on another thread
//     file.Write(path, json, SaveFile::LocalHostId());
#pragma once

#include "engine/data/Crypto.h"

#include <string>

class SaveFile {
public:
    struct ReadResult {
        bool ok = false;
        std::string json;
        bool sealedToHost = false; // by the reader's host id, with this game's key
        std::string error;         // why it is not ok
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
