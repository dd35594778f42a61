// Named texts that outlive the program, in their own file: ids of this installation, and its user's choices.
#pragma once

#include "engine/base/OrderedMap.h"

class Preferences {
public:
    // Reads the file if there is one, or its copy if it is damaged. Without a path nothing is kept.
    explicit Preferences(std::string path);
    ~Preferences(); // tries again to write anything that couldn't be written

    const std::string* Find(std::string_view name) const { return _values.Find(name); }
    void Set(std::string_view name, std::string value);
    void Erase(std::string_view name);
    // The same, with a checksum that shows whether the value is damaged; the copy's value is then used. False
    // if nothing has changed.
    bool SetGuarded(std::string_view name, std::string value);

    bool Flush() const;                         // writes them all; if that fails, logs it and returns false
    bool IsBehind() const { return _isBehind; } // the last flush failed

private:
    using Values = OrderedMap<std::string, std::string>;
    static Values Read(const std::string& path);
    Values ReadCopy() const;
    void MendGuarded();
    std::string CopyPath() const { return _path + ".copy"; }

    std::string _path;
    mutable bool _isBehind = false;
    Values _values; // including the checksums
};
