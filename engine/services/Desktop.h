// The player's desktop. If there is none, everything returns false at once.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Desktop {

// Starts a program without a shell, so that an argument can never be anything but an argument. Its standard
// input is `input`. False if there is no such program.
bool Run(const std::string& program, const std::vector<std::string>& arguments, std::string_view input = "");

bool OpenInBrowser(const std::string& url); // only web addresses and those of the players' platform
bool ShowInFileManager(const std::string& file);
bool CopyFileToClipboard(const std::string& file); // for pasting it into a file manager or a chat

// The player's own folders; "" if there is none.
std::string VideosFolder();
std::string DesktopFolder();
std::string HomeFolder();

}
