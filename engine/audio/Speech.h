// An English voice, synthesised on the spot: the same text always sounds the same, with no silence around it.
#pragma once

#include <string>
#include <vector>

constexpr int SpeechRate = 16000; // samples a second

std::vector<float> Speak(const std::string& text);
