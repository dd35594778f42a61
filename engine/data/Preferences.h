// Named texts that outlive the program, in their own file: ids of this installation, and its user's choices. Several
// programs can have the same file open: each writes only what it has changed itself.
#pragma once

#include "engine/base/OrderedSet.h"

#include <functional>

class Preferences {
public:
    // Reads the file if there is one, or its copy if it is damaged. Without a path nothing is kept.
    explicit Preferences(std::string path);
    ~Preferences(); // tries again to write anything that couldn't be written

    const std::string* Find(std::string_view name) const { return _values.Find(name); }
    void Set(std::string_view name, std::string value);
    void Erase(std::string_view name);
    // The same, with a checksum that shows whether the value is damaged; the copy's value is then used.
    void SetGuarded(std::string_view name, std::string value);

    bool Flush(); // writes what has changed; if that fails, logs it and returns false
    // The same after `change`, which sees what other programs have written. None of them writes in the meantime.
    bool Update(const std::function<void()>& change);
    bool IsBehind() const { return _isBehind; } // the last flush failed

private:
    using Values = OrderedMap<std::string, std::string>;
    static Values Read(const std::string& path);
    Values ReadCopy() const;
    void Load(const Values& spare); // has the values that are damaged or missing in the file
    void MendGuarded(const Values& spare);
    void Take(std::string_view name, const Values& from); // with its checksum; what `from` lacks is erased
    std::string CopyPath() const { return _path + ".copy"; }

    std::string _path;
    bool _isBehind = false;
    Values _values;                   // including the checksums
    OrderedSet<std::string> _changed; // their names, since they were last written
};
