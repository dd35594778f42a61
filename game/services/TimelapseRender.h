// The only way to draw the world for eyes other than the player's: for pictures of the egg, and for the screens of
// cameras on walls. One picture at a time.
//
// Anything that must look different to such an eye listens to these events, changes for the picture, and changes back.
#pragma once

#include "engine/objects/Event.h"

class Camera;
class RenderTexture;

namespace TimelapseRender {

void Render(Camera* camera, RenderTexture* target); // complete on return; does nothing without either

Camera* Current(); // whose picture is being made, or null
bool IsCurrent(const Camera* camera);

Event<Camera&>& Preparing(); // for things that this camera needs before it draws
Event<Camera&>& Begun();     // for things that hide, appear or move
Event<>& Ended();            // always follows
}
