// Whole files, written in such a way that a crash leaves the old or the new one, never half of one.
//
// Work on a file can also run in the background. All functions here first wait for such work on the same
// path, so that it is finished when a file is read, written or deleted. Failures throw FileError.
#pragma once

#include "engine/data/Bytes.h"

#include <functional>

struct FileError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A file only counts as missing if it is sure not to exist: a disk can fail for a moment.
bool FileExists(const std::string& path);
Bytes ReadFile(const std::string& path); // 256 MB at most
std::string ReadTextFile(const std::string& path);

enum class Readers { All, Owner }; // who can read a file, on this computer

// Replaces the file in one step: writes "path.tmp", makes sure that it has reached the device, and moves it
// into place. Creates the folder if necessary.
void ReplaceFile(const std::string& path, std::span<const uint8_t> bytes, Readers readers = Readers::All);

// The two steps separately. A failing move is tried three times; the file at `from` then stays.
void WriteFile(const std::string& path, std::span<const uint8_t> bytes, Readers readers = Readers::All);
void MoveFile(const std::string& from, const std::string& to);

bool DeleteFile(const std::string& path); // false if there was none

// Runs `work` on another thread, after earlier work on the same path. Errors are logged. The program doesn't
// end before all of it is done.
void WorkOnFile(const std::string& path, std::function<void()> work);
void WaitForFile(const std::string& path);
