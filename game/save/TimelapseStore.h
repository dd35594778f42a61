// Pictures of the egg as JPEG files in a folder, identified by their names. The host has such a folder for each slot,
// a client for each host's world.
//
// Nothing here throws: errors are logged, and the result is empty.
#pragma once

#include "engine/data/Bytes.h"

#include <atomic>
#include <compare>
#include <optional>
#include <string>
#include <vector>

// Identifies a picture. The uid distinguishes pictures of the same hour, even if that hour is played again.
struct FrameKey {
    int day = 0, hour = 0; // days are counted from 0
    uint32_t uid = 0;

    auto operator<=>(const FrameKey&) const = default;
    std::string Text() const; // for the log
};

namespace TimelapseStore {

std::string FileName(FrameKey key); // "d007_h09_000000ff.jpg"
std::optional<FrameKey> TryParse(std::string_view fileName);
std::string PathOf(const std::string& folder, FrameKey key);
uint32_t NewUid(); // never 0

// Creates the folder too. The last free space on a disk is for worlds: a missing picture costs nobody a day.
bool Write(const std::string& folder, FrameKey key, std::span<const uint8_t> jpg);
inline std::atomic<uintmax_t> roomForWorlds = 20 << 20; // bytes
std::optional<Bytes> Read(const std::string& folder, FrameKey key);
std::vector<FrameKey> List(const std::string& folder); // in order
void Delete(const std::string& folder, FrameKey key);
void DeleteFromDay(const std::string& folder, int day); // that day and all later ones

}
