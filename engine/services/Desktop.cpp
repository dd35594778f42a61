#include "engine/services/Desktop.h"

#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fmt/format.h>
#include <fstream>
#include <mutex>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;
namespace fs = std::filesystem;

namespace {

std::string Variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

bool HasDesktop() { return !Variable("DISPLAY").empty() || !Variable("WAYLAND_DISPLAY").empty(); }

std::string FileUrl(const std::string& file) {
    std::string url = "file://";
    for (char c : fs::absolute(file).string())
        url += std::isalnum(uint8_t(c)) || std::string_view("/-_.~").find(c) != std::string_view::npos
                   ? std::string(1, c)
                   : fmt::format("%{:02X}", uint8_t(c));
    return url;
}

// Desktops list the player's folders in a file with lines like XDG_VIDEOS_DIR="$HOME/Videos".
std::string UserFolder(std::string_view variable, const char* usual) {
    std::string home = Variable("HOME"), settings = Variable("XDG_CONFIG_HOME");
    if (home.empty()) return "";
    std::string folder = home + "/" + usual;
    std::ifstream file((settings.empty() ? home + "/.config" : settings) + "/user-dirs.dirs");
    for (std::string line; std::getline(file, line);) {
        size_t from = line.find('"'), to = line.rfind('"');
        if (!line.starts_with(variable) || from == to) continue;
        folder = line.substr(from + 1, to - from - 1);
        if (folder.starts_with("$HOME")) folder = home + folder.substr(5);
    }
    std::error_code ignored;
    bool isOwn = fs::is_directory(folder, ignored) && !fs::equivalent(folder, home, ignored);
    return isOwn ? folder : "";
}
}

namespace Desktop {

bool Run(const std::string& program, const std::vector<std::string>& arguments, std::string_view input) {
    // Programs that have since ended wait for somebody to collect their result.
    static std::mutex mutex;
    static std::vector<pid_t> started;
    std::lock_guard lock(mutex);
    std::erase_if(started, [](pid_t process) { return waitpid(process, nullptr, WNOHANG) != 0; });

    std::vector<char*> words = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    int file = memfd_create("input", MFD_CLOEXEC);
    if (file < 0) return false;
    bool written =
        write(file, input.data(), input.size()) == ssize_t(input.size()) && lseek(file, 0, SEEK_SET) == 0;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, file, STDIN_FILENO);
    for (int output :
         {STDOUT_FILENO, STDERR_FILENO}) // it can outlive us, and whoever reads our output would wait for it
        posix_spawn_file_actions_addopen(&actions, output, "/dev/null", O_WRONLY, 0);
    pid_t process = 0;
    bool runs =
        written && posix_spawnp(&process, program.c_str(), &actions, nullptr, words.data(), environ) == 0;
    posix_spawn_file_actions_destroy(&actions);
    close(file);
    if (runs) started.push_back(process);
    return runs;
}

bool OpenInBrowser(const std::string& url) {
    bool isAllowed = url.starts_with("https://") || url.starts_with("http://") || url.starts_with("steam://");
    return isAllowed && HasDesktop() && Run("xdg-open", {url});
}

bool ShowInFileManager(const std::string& file) {
    return HasDesktop() && Run("xdg-open", {fs::absolute(file).parent_path().string()});
}

bool CopyFileToClipboard(const std::string& file) {
    std::string list = FileUrl(file) + "\r\n";
    if (!Variable("WAYLAND_DISPLAY").empty() && Run("wl-copy", {"--type", "text/uri-list"}, list))
        return true;
    return !Variable("DISPLAY").empty() &&
           Run("xclip", {"-selection", "clipboard", "-target", "text/uri-list"}, list);
}

std::string VideosFolder() { return UserFolder("XDG_VIDEOS_DIR", "Videos"); }

std::string DesktopFolder() { return UserFolder("XDG_DESKTOP_DIR", "Desktop"); }

std::string HomeFolder() { return Variable("HOME"); }

}
