// Holds a file for one program at a time, for as long as this lives or until the program ends, however it does.
#pragma once

#include <string>
#include <string_view>

class FileLock {
public:
    enum class IfTaken { GiveUp, Wait };
    explicit FileLock(const std::string& path, // makes the file, but not its folder
                      IfTaken ifTaken = IfTaken::GiveUp);
    ~FileLock();
    FileLock(const FileLock&) = delete;

    bool IsHeld() const { return _file >= 0; } // false: another one has it, or it cannot be made
    bool IsTaken() const { return _taken; }    // another one has it
    void Append(std::string_view text);        // to the file: it may well say something

private:
    int _file;
    bool _taken = false;
};
