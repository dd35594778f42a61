// The game's own steps in cameras' pictures. Passes are switched on and off by name, also those of the
// engine: "AmbientOcclusion", "Bloom" and "ScreenDither".
#pragma once

#include <functional>
#include <string>
#include <string_view>

class Camera;
class Component;
class Painter;

namespace RenderPasses {

enum class Moment {
    Light,    // after transparent things: in linear light, and what is near hides what is far
    Finished, // on the finished picture
};

// Runs for each camera until the owner's end; the painter looks through the camera.
void Add(std::string name, Moment moment, const Component* owner,
         std::function<void(const Camera& camera, Painter& painter)> draw);

void Switch(std::string_view name, bool on);
bool IsOn(std::string_view name);

// For the renderer's own files.
bool HasAny(Moment moment);
void Draw(Moment moment, const Camera& camera, Painter& painter);
}
