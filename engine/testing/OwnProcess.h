// Test cases that can crash run in processes of their own. Mark them with doctest::skip().
#pragma once

#include <cstdlib>
#include <fmt/format.h>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

// `variables` are for its environment, in shell syntax; its output goes to a file. Returns its exit code, or
// the signal that ended it, negated.
inline int RunInOwnProcess(const std::string& testCase, const std::string& variables,
                           const std::string& output = "/dev/null") {
    std::string command = fmt::format("{} exec /proc/{}/exe --no-skip --test-case=\"{}\" >'{}' 2>&1",
                                      variables, getpid(), testCase, output);
    int status = std::system(command.c_str());
    return WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
}
