#include "engine/data/FileLock.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

FileLock::FileLock(const std::string& path, IfTaken ifTaken)
    : _file(open(path.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, 0600)) {
    int how = ifTaken == IfTaken::Wait ? LOCK_EX : LOCK_EX | LOCK_NB;
    if (_file < 0 || flock(_file, how) == 0) return;
    _taken = errno == EWOULDBLOCK;
    close(_file);
    _file = -1;
}

FileLock::~FileLock() {
    if (_file >= 0) close(_file);
}

void FileLock::Append(std::string_view text) {
    if (write(_file, text.data(), text.size()) < 0) return; // the disk is full, but the lock still works
}
