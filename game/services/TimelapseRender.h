// The one way to draw the world for other eyes than the player's: for pictures of the egg, and for the
// screens of cameras on walls. One picture at a time.
//
// What must look different to such an eye listens to the notices, changes for the picture, and changes back.
#pragma once

#include "engine/objects/Event.h"

class Camera;
class RenderTexture;

namespace TimelapseRender {

void Render(Camera* camera, RenderTexture* target); // complete within the call; without either, nothing

Camera* Current(); // whose picture is being made; none between pictures
bool IsCurrent(const Camera* camera);

Event<Camera&>& Preparing(); // for what has to be handed to this camera before it draws
Event<Camera&>& Begun();     // for what hides, shows or moves
Event<>& Ended();            // always follows
}
