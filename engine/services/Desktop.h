// The player's desktop. Where there is none, everything answers false and nothing waits.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Desktop {

// Starts a program without a shell, so that no argument can be more than an argument. Its standard input is
// `input`. False when there is no such program.
bool Run(const std::string& program, const std::vector<std::string>& arguments, std::string_view input = "");

bool OpenInBrowser(const std::string& url); // addresses of the web and of the players' platform only
bool ShowInFileManager(const std::string& file);
bool CopyFileToClipboard(const std::string& file); // to paste it in a file manager or a chat

// The player's own folders; "" when there is none.
std::string VideosFolder();
std::string DesktopFolder();
std::string HomeFolder();

}
