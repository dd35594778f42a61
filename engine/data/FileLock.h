// Reserves a file for one program at a time, for as long as this exists and the program runs.
#pragma once

#include <string>
#include <string_view>

class FileLock {
public:
    enum class IfTaken { GiveUp, Wait };
    explicit FileLock(const std::string& path, // creates the file, but not its folder
                      IfTaken ifTaken = IfTaken::GiveUp);
    ~FileLock();
    FileLock(const FileLock&) = delete;

    bool IsHeld() const { return _file >= 0; } // false: another program has it, or the file can't be created
    bool IsTaken() const { return _taken; }    // another program has it
    void Append(std::string_view text);        // adds to the file, which can contain a note

private:
    int _file;
    bool _taken = false;
};
