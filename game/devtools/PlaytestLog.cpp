/*
 * Turns what is logged into the error lines and counters of a report. Hear gets each notice: it
 * skips infos, gives warnings to HearWarning, and makes a line of an error from its first line,
 * the error behind it and the functions it came from. AddErrorLine then merges equal lines and
 * limits how many there are. Private texts are removed before numbers are hidden, because a name
 * with digits in it could no longer be found afterwards.
 */
#include "game/devtools/PlaytestLog.h"

#include "engine/data/Unicode.h"

#include <algorithm>
#include <cctype>
#include <fmt/ranges.h>

namespace {

constexpr size_t MaxErrorLines = 40; // and one for all the others
constexpr const char* Others = "(other)";

bool IsDigit(char letter) { return letter >= '0' && letter <= '9'; }

// Each run of digits becomes one '#', whatever its length: "slot 12 of 3" turns into "slot # of
// #", and 1.25 into "#.#".
std::string HideNumbers(std::string_view text) {
    std::string hidden;
    for (size_t i = 0; i < text.size(); ++i)
        if (!IsDigit(text[i]))
            hidden += text[i];
        else if (i == 0 || !IsDigit(text[i - 1]))
            hidden += '#';
    return hidden;
}

// Counts code points rather than bytes, so the cut never falls inside a UTF-8 character.
std::string Cut(std::string_view text, size_t letters) { return ToUtf8(ToUtf32(text).substr(0, letters)); }

std::string_view FirstLine(std::string_view text) { return text.substr(0, text.find('\n')); }

// Trims the lines and leaves out blank ones. The results are views of `text`, which has to outlive
// them.
std::vector<std::string_view> Lines(std::string_view text) {
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        std::string_view line = FirstLine(text);
        // The last line may have no line break behind it, and removing more than is left would be
        // undefined.
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        size_t first = line.find_first_not_of(" \t\r"), last = line.find_last_not_of(" \t\r");
        if (first != line.npos) lines.push_back(line.substr(first, last - first + 1));
    }
    return lines;
}

// The function that failed, and from where in our own code: "std::vector::at < Save.Read < Save.Load".
std::string Origin(std::vector<std::string_view> functions, int ownWanted) {
    std::vector<std::string> told;
    for (std::string_view function : functions) {
        // Cuts off addresses and places in files, which differ between builds: "Save.Read (at
        // Save.cpp:12)" becomes "Save.Read".
        for (const char* place : {" [0x", " (at ", " in <", " on '"})
            function = function.substr(0, function.find(place));
        bool isOwn = !function.starts_with("std::");
        // A library function is told only in first place, where it is what failed. Further ones
        // are skipped and don't use up ownWanted, so the callers in our own code are still
        // reached.
        if (!isOwn && !told.empty()) continue;
        told.push_back(HideNumbers(function));
        if (isOwn && --ownWanted == 0) break;
    }
    return fmt::format("{}", fmt::join(told, " < "));
}

// "JsonError: …" or the like
bool IsError(std::string_view line) {
    size_t end = line.find(": ");
    if (end == line.npos) return false;
    // Ends at the first ": ", so a message may have colons of its own. The check of the letters
    // below refuses spaces: "Failed with JsonError: x" is not taken for an error's type.
    std::string_view type = line.substr(0, end);
    return (type.ends_with("Error") || type.ends_with("Exception")) &&
           std::ranges::all_of(type, [](char letter) {
               // The cast matters because std::isalnum is undefined for negative values, which
               // bytes beyond ASCII can be as char.
               return std::isalnum(uint8_t(letter)) ||
                      std::string_view("_.:<>").find(letter) != std::string::npos;
           });
}

// A message can continue with the error behind it, followed by lines such as "at Save.Read".
std::string InnerError(std::string_view message) {
    // The first line is left out, because Hear has already put it into the report's line.
    std::vector<std::string_view> lines = Lines(message.substr(FirstLine(message).size())), functions;
    auto error = std::ranges::find_if(lines, &IsError);
    if (error == lines.end()) return "";
    for (auto line = error + 1; line != lines.end(); ++line)
        if (line->starts_with("at ")) functions.push_back(line->substr(3));
    std::string text = " | " + Cut(HideNumbers(*error), 120);
    return functions.empty() ? text : text + " at " + Origin(functions, 1);
}

// Something that one peer sent, or would have sent, never reached another.
bool TellsOfLostMessage(std::string_view warning) {
    for (const char* start :
         {"[NetworkServer] dropped ", "[NetworkClient] dropped ", "[NetworkTransform] dropped "})
        if (warning.starts_with(start)) return true;
    return warning.starts_with("[NetworkClient] ") && warning.find(" not sent: ") != warning.npos;
}
}

PlaytestLog::PlaytestLog(PlaytestReport::Report& report, const PrivateTexts& privateTexts)
    : _report(report), _privateTexts(privateTexts) {
    // The function holds `this`, so the destructor has to remove it.
    LogNotices().AddStatic(this, [this](const LogNotice& notice) { Hear(notice); });
}

PlaytestLog::~PlaytestLog() { LogNotices().Remove(this); }

void PlaytestLog::Hear(const LogNotice& notice) {
    if (notice.level == LogLevel::Info) return;
    if (notice.level == LogLevel::Warning) return HearWarning(notice.message);
    if (notice.message.starts_with("[Playtest]"))
        return; // otherwise a report that can't be sent would be a problem itself
    // Counted before the flood check, so errorCount also has the errors that end up under
    // "(other)".
    ++_report.errorCount;
    if (IsFlood()) return AddErrorLine(Others);
    std::string message = Scrub(notice.message);
    std::string line = Cut(HideNumbers(FirstLine(message)), 160) + InnerError(message);
    if (!notice.trace.empty()) line += " @ " + Origin(Lines(notice.trace), 2);
    AddErrorLine(line);
}

// Looking for private texts takes time. A modified host can make its guests log thousands of long lines in one frame,
// which used to hold the frame up for minutes.
bool PlaytestLog::IsFlood() {
    constexpr int MostInFrame = 100;
    // Errors and the warnings that become lines share this allowance. What goes beyond it is still
    // counted, but no longer scrubbed or taken apart.
    return !_read.Allows(MostInFrame);
}

std::string PlaytestLog::Scrub(std::string_view message) const {
    constexpr size_t Longest = 2000;
    return _privateTexts.Scrub(std::string(message.substr(0, Longest)));
}

void PlaytestLog::HearWarning(const std::string& message) {
    bool tellsOfEnd = message.starts_with("[NetEnd]");
    if (tellsOfEnd || message.starts_with("[EggClusters]")) {
        if (IsFlood()) return AddErrorLine(Others);
        // Scrub returns a temporary string that FirstLine only views; Cut makes a copy within the
        // same statement, before it is gone.
        std::string line = Cut(FirstLine(Scrub(message)), 160);
        // "[NetEnd] 12 | after 35 s" becomes "[NetEnd] 12 | after # s". Without a " | " the
        // minimum turns npos into the whole length, and all numbers stay. The other kind of
        // warning starts at 0 and loses them all.
        size_t text =
            tellsOfEnd ? std::min(line.find(" | "), line.size()) : 0; // the number before it says why
        AddErrorLine(line.substr(0, text) + HideNumbers(std::string_view(line).substr(text)));
    } else if (TellsOfLostMessage(message))
        ++_report.netDrops;
}

// The pointer goes into a vector, so it is only good until a line is added.
PlaytestReport::ErrorLine* PlaytestLog::Find(std::string_view line) {
    auto found = std::ranges::find(_report.errors, line, &PlaytestReport::ErrorLine::message);
    return found == _report.errors.end() ? nullptr : &*found;
}

void PlaytestLog::AddErrorLine(std::string line) {
    // Once the list is full, an unknown line becomes "(other)" and is looked up again below: the
    // first such line adds that entry, the next ones raise its count.
    if (!Find(line) && _report.errors.size() >= MaxErrorLines) line = Others;
    if (PlaytestReport::ErrorLine* known = Find(line))
        ++known->count;
    else
        _report.errors.push_back({std::move(line), 1});
}

void PlaytestLog::NoteOnce(const std::string& line) {
    if (!Find(line)) AddErrorLine(line);
}
