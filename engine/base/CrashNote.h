// What is left of a crash: why the program ended, and which functions were running.
#pragma once

#include <string>
#include <string_view>

// From now on, when a fault, an abort or an uncaught error ends the program, it first writes a note about it
// to this file, to the log and to the console.
void LeaveCrashNote(const std::string& path);

void ExplainCrash(std::string_view reason); // for the note, right before the program ends

constexpr std::string_view CrashMark = "Crash!!!"; // begins the note
