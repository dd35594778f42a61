// The game's own steps in cameras' pictures. Passes are switched on and off by name, including the engine's
// own: "AmbientOcclusion", "Bloom" and "ScreenDither".
#pragma once

#include <functional>
#include <string>
#include <string_view>

class Camera;
class Component;
class Painter;

namespace RenderPasses {

// Runs for each camera until the owner is gone: after transparent things, in linear light. The painter looks
// through the camera, and near things hide far ones.
void Add(std::string name, const Component* owner,
         std::function<void(const Camera& camera, Painter& painter)> draw);

void Switch(std::string_view name, bool on);
bool IsOn(std::string_view name);

// For the renderer's own files.
bool HasAny();
void Draw(const Camera& camera, Painter& painter);
}
