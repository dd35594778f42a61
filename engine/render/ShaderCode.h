// The GLSL around every shader.
#pragma once

#include <string>

class Shader;

std::string VertexCode(const Shader& shader, const std::string& defines);
std::string FragmentCode(const Shader& shader, const std::string& defines);

// The start of the renderer's own programs: frame data, noise, and the lamps.
std::string LampCode();
