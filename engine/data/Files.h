// Whole files, written so that a crash leaves the old or the new one, never half of one.
//
// Work on a file may also run in the background. All functions here first wait for such work on the same
// path, so that whoever reads, writes or deletes a file finds it finished. Failures throw FileError.
#pragma once

#include "engine/data/Bytes.h"

#include <functional>

struct FileError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Only what surely isn't there counts as missing: a disk may fail for a moment.
bool FileExists(const std::string& path);
Bytes ReadFile(const std::string& path); // of 256 MB at most
std::string ReadTextFile(const std::string& path);

enum class Readers { All, Owner }; // of a file, on this computer

// Replaces the file in one step: writes "path.tmp", sees it onto the device and moves it into place. Makes
// the folder if need be.
void ReplaceFile(const std::string& path, std::span<const uint8_t> bytes, Readers readers = Readers::All);

// The two steps by themselves. A move that fails is tried three times; the file at `from` then stays.
void WriteFile(const std::string& path, std::span<const uint8_t> bytes, Readers readers = Readers::All);
void MoveFile(const std::string& from, const std::string& to);

bool DeleteFile(const std::string& path); // false when there was none

// Runs `work` on another thread, after earlier work on the same path. What it throws is logged. The program
// does not end before all of it is done.
void WorkOnFile(const std::string& path, std::function<void()> work);
void WaitForFile(const std::string& path);
