// Named texts that outlive the program, in a file of their own: ids of this installation, choices of its
// user.
#pragma once

#include "engine/base/OrderedMap.h"

class Preferences {
public:
    // Reads the file if there is one, or its copy if it is damaged. Without a path nothing is kept.
    explicit Preferences(std::string path);
    ~Preferences(); // tries once more what could not be written

    const std::string* Find(std::string_view name) const { return _values.Find(name); }
    void Set(std::string_view name, std::string value);
    void Erase(std::string_view name);
    // The same, with a sum beside it that tells when it was damaged: then the copy's value counts. False: it was so.
    bool SetGuarded(std::string_view name, std::string value);

    bool Flush() const;                         // writes them all; a failure is logged and returns false
    bool IsBehind() const { return _isBehind; } // the last flush has failed

private:
    using Values = OrderedMap<std::string, std::string>;
    static Values Read(const std::string& path);
    Values ReadCopy() const;
    void MendGuarded();
    std::string CopyPath() const { return _path + ".copy"; }

    std::string _path;
    mutable bool _isBehind = false;
    Values _values; // with the sums
};
