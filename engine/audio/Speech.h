// An English voice, made on the spot: the same sound for the same text every time, without silence around it.
#pragma once

#include <string>
#include <vector>

constexpr int SpeechRate = 16000; // samples a second

std::vector<float> Speak(const std::string& text);
