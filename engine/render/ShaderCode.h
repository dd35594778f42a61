// The GLSL around every shader.
#pragma once

#include <string>

class Shader;

std::string VertexCode(const Shader& shader, const std::string& defines);
std::string FragmentCode(const Shader& shader, const std::string& defines);

// The beginning of a program of the renderer's own: what is known of the frame, noise, and the lamps.
std::string LampCode();
